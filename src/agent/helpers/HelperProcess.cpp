#include "agent/helpers/HelperProcess.h"

#include <algorithm>
#include <cstdint>

#include "common/SystemError.h"
#include "text/Quoting.h"
#include "text/Text.h"

namespace solvane::unattended {

std::string HelperProcess::start(const std::vector<std::wstring>& command,
                                 const std::filesystem::path& folder) {
    auto line = text::commandLine(command);
    const auto currentFolder = text::toWide(folder.string());
    STARTUPINFOW startup{};
    startup.cb = sizeof(startup);
    PROCESS_INFORMATION information{};
    if (!CreateProcessW(nullptr, line.data(), nullptr, nullptr, FALSE, CREATE_NO_WINDOW, nullptr,
                        folder.empty() ? nullptr : currentFolder.c_str(), &startup, &information)) {
        return common::describeSystemError(GetLastError());
    }
    CloseHandle(information.hThread);
    _process.reset(information.hProcess);
    _id = information.dwProcessId;
    _end.follow(_id);
    if (isRunning()) return {};
    _end.follow(common::wts::noProcess);
    return "it has ended at once";
}

bool HelperProcess::terminate(UINT exitCode) {
    return !isRunning() || TerminateProcess(_process.get(), exitCode);
}

bool HelperProcess::hasEndedWithin(std::chrono::milliseconds limit) {
    const auto milliseconds = static_cast<DWORD>(std::max<std::int64_t>(limit.count(), 0));
    if (isRunning() && WaitForSingleObject(_process.get(), milliseconds) != WAIT_OBJECT_0) return false;
    _end.follow(common::wts::noProcess);
    return true;
}

DWORD HelperProcess::exitCode() const {
    DWORD code = STILL_ACTIVE;
    GetExitCodeProcess(_process.get(), &code);
    return code;
}

} // namespace solvane::unattended

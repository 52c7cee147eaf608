#include "agent/helpers/HelperProcess.h"

#include <algorithm>
#include <cstdint>

#include "common/SystemError.h"
#include "system/ProgramStart.h"
#include "text/Quoting.h"
#include "text/Text.h"

namespace solvane::unattended {

std::string HelperProcess::start(const std::vector<std::wstring>& command,
                                 const std::filesystem::path& folder) {
    common::util::ProgramStart start{text::commandLine(command), CREATE_NO_WINDOW};
    start.folder = text::toWide(folder.string());
    PROCESS_INFORMATION information{};
    if (!common::util::startProgram(text::toUtf8(command.front()), start, information)) {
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

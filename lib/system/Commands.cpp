#include "system/Commands.h"

#include "common/CommandLine.h"
#include "common/Folders.h"
#include "common/ScopedHandle.h"
#include "common/logging/Logger.h"
#include "common/logging/Masking.h"
#include "system/Computer.h"
#include "system/ProgramStart.h"
#include "system/SessionProcesses.h"
#include "system/Sessions.h"
#include "text/Text.h"

namespace common::util {
namespace {

template <typename Start>
bool execute(const char* facility, const std::wstring& commandLine, std::chrono::milliseconds limit,
             Start start) {
    Logger logger(facility);
    const auto command = maskedCommand(commandLine);
    logger.debug("Starting... %s", command.c_str());
    PROCESS_INFORMATION information{};
    if (!start(information)) return false;

    const ScopedHandle process(information.hProcess), thread(information.hThread);
    if (WaitForSingleObject(process.get(), static_cast<DWORD>(limit.count())) == WAIT_TIMEOUT) {
        logger.error("It does not end, and is ended: %s", command.c_str());
        TerminateProcess(process.get(), ERROR_PROCESS_ABORTED);
        return false;
    }
    // An unknown exit code is a failure.
    DWORD exitCode = 0xFFFFFFFF;
    GetExitCodeProcess(process.get(), &exitCode);
    if (exitCode != 0) logger.error("Execution failed with error code %d: %s", exitCode, command.c_str());
    return exitCode == 0;
}

} // namespace

std::string maskedCommand(const std::wstring& commandLine) {
    std::string shown;
    for (const auto& argument : splitCommandLine(commandLine)) {
        if (!shown.empty()) shown += ' ';
        shown += shown.empty() || argument.rfind('-', 0) == 0 ? argument : maskedValue;
    }
    return shown;
}

std::wstring makeToolsCommand(const std::wstring& arguments, const std::filesystem::path& folder) {
    const auto path = (folder.empty() ? getModuleDirectory() : folder) /
                      (isWow64() ? "VeyradeskTools64.exe" : "VeyradeskTools32.exe");
    std::error_code unknown;
    if (!std::filesystem::exists(path, unknown)) {
        Logger("common::util::makeToolsCommand").error("Executable file does not exist: %s", path.c_str());
        return {};
    }
    return L'"' + text::toWide(path.string()) + L"\" " + arguments;
}

bool executeCommand(const std::wstring& commandLine, std::chrono::milliseconds limit) {
    return execute("common::util::executeCommand", commandLine, limit, [&](PROCESS_INFORMATION& information) {
        return startProgram(programOf(commandLine), {commandLine}, information);
    });
}

bool executeCommandInActiveSession(const std::wstring& commandLine, std::chrono::milliseconds limit) {
    return execute("common::util::executeCommandInActiveSession", commandLine, limit,
                   [&](PROCESS_INFORMATION& information) {
                       const auto console = WTSGetActiveConsoleSessionId();
                       // Another user may have the computer's own screen.
                       return wts::GetServedSession() == console
                                  ? wts::CreateProcessInSession(console, commandLine, information)
                                  : startProgram(programOf(commandLine), {commandLine}, information);
                   });
}

} // namespace common::util

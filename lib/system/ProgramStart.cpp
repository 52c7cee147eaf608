#include "system/ProgramStart.h"

#include "common/CommandLine.h"
#include "common/Folders.h"
#include "platform/security/OwnLibrary.h"
#include "text/Text.h"

namespace common::util {
namespace {

bool isWhole(const std::filesystem::path& file) {
    // Windows reads a path only up to a NUL.
    if (file.is_absolute() && file.native().find('\0') == std::string::npos) return true;
    SetLastError(ERROR_INVALID_NAME);
    return false;
}

LPCWSTR folderOf(const ProgramStart& start) {
    return start.folder.empty() ? nullptr : start.folder.c_str();
}

} // namespace

std::filesystem::path systemProgram(const char* name) {
    return getSystemDirectory() / name;
}

std::filesystem::path programOf(const std::wstring& commandLine) {
    const auto parts = splitCommandLine(commandLine);
    return parts.empty() ? std::string() : parts.front();
}

bool isOwnCommand(const std::wstring& commandLine) {
    std::error_code error;
    return std::filesystem::equivalent(programOf(commandLine).parent_path(), getModuleDirectory(), error);
}

bool startProgram(const std::filesystem::path& program, ProgramStart start,
                  PROCESS_INFORMATION& information) {
    if (!isWhole(program)) return false;
    const auto path = text::toWide(program.string());
    if (start.folder.empty() && program.parent_path() == getSystemDirectory())
        start.folder = text::toWide(program.parent_path().string());
    start.startup.cb = sizeof(start.startup);
    if (start.token) {
        return CreateProcessAsUserW(start.token, path.c_str(), start.commandLine.data(), nullptr, nullptr,
                                    FALSE, start.flags, start.environment, folderOf(start), &start.startup,
                                    &information);
    }
    return CreateProcessW(path.c_str(), start.commandLine.data(), nullptr, nullptr, FALSE, start.flags,
                          start.environment, folderOf(start), &start.startup, &information);
}

bool startProgramAs(const SignIn& who, const std::filesystem::path& program, ProgramStart start,
                    PROCESS_INFORMATION& information) {
    start.startup.cb = sizeof(start.startup);
    return isWhole(program) &&
           CreateProcessWithLogonW(who.user.c_str(), who.domain.c_str(), who.password.c_str(), 0,
                                   text::toWide(program.string()).c_str(), start.commandLine.data(),
                                   start.flags, start.environment, folderOf(start), &start.startup,
                                   &information);
}

bool openProgram(LPCWSTR verb, const std::filesystem::path& program, const std::wstring& arguments,
                 const std::wstring& folder, int show, ScopedHandle& process) {
    if (!isWhole(program)) return false;
    const auto file = text::toWide(program.string());
    SHELLEXECUTEINFOW info{};
    info.cbSize = sizeof(info);
    info.fMask = SEE_MASK_NOCLOSEPROCESS;
    info.lpVerb = verb;
    info.lpFile = file.c_str();
    info.lpParameters = arguments.c_str();
    info.lpDirectory = folder.empty() ? nullptr : folder.c_str();
    info.nShow = show;
    if (!ShellExecuteExW(&info)) return false;
    process.reset(info.hProcess);
    return true;
}

void openWebPage(const std::wstring& address) {
    // A folder can't be removed while a browser runs that was started in it.
    const auto folder = text::toWide(getSystemDirectory().string());
    ShellExecuteW(nullptr, L"open", address.c_str(), nullptr, folder.c_str(), SW_SHOWNORMAL);
}

HMODULE loadModule(const std::filesystem::path& library) {
    return isWhole(library) ? LoadLibraryW(text::toWide(platform::ownLibrary(library).string()).c_str())
                            : nullptr;
}

} // namespace common::util

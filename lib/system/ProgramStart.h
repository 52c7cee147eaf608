#pragma once

#include <filesystem>
#include <string>

#include "common/ScopedHandle.h"
#include "windows.h"

// How the client starts programs and loads libraries, and the only way: by the whole path of the file. The
// system would look for a bare name in several folders, and whoever can write into one of them would get our
// rights. Anything but a whole path fails with ERROR_INVALID_NAME.
namespace common::util {

// One of the computer's own, such as cmd.exe.
std::filesystem::path systemProgram(const char* name);

// What stands first on a command line.
std::filesystem::path programOf(const std::wstring& commandLine);
// Whether that lies in the running program's folder.
bool isOwnCommand(const std::wstring& commandLine);

struct ProgramStart {
    // With the program first.
    std::wstring commandLine;
    DWORD flags = 0;
    // As whom; null for this process's user.
    HANDLE token = nullptr;
    void* environment = nullptr;
    // Where it starts. When empty that is this process's current folder, and for a program of the system the
    // system's.
    std::wstring folder = {};
    STARTUPINFOW startup = {};
};

// The caller closes both handles.
bool startProgram(const std::filesystem::path& program, ProgramStart start, PROCESS_INFORMATION& information);

struct SignIn {
    const std::wstring& domain;
    const std::wstring& user;
    const std::wstring& password;
};
// As somebody who signs in for it.
bool startProgramAs(const SignIn& who, const std::filesystem::path& program, ProgramStart start,
                    PROCESS_INFORMATION& information);

// Has the system's shell do it, as if a person had chosen the verb.
bool openProgram(LPCWSTR verb, const std::filesystem::path& program, const std::wstring& arguments,
                 const std::wstring& folder, int show, ScopedHandle& process);

// With an administrator's rights, for which the system may ask the user. After a refusal, GetLastError() is
// ERROR_CANCELLED.
inline bool startElevated(const std::filesystem::path& program, const std::wstring& arguments,
                          ScopedHandle& process, const std::wstring& folder = {}) {
    return openProgram(L"runas", program, arguments, folder, SW_SHOWNORMAL, process);
}

// In the user's browser. The caller has made sure that it is a web address.
void openWebPage(const std::wstring& address);

// Null when that fails.
HMODULE loadModule(const std::filesystem::path& library);

} // namespace common::util

#pragma once

#include <filesystem>
#include <string>

#include "common/ScopedHandle.h"
#include "windows.h"

// All code of the client starts programs and loads libraries by these functions, with the whole path of the
// file. Windows would search several folders for a bare name, and a user who can write to one of them would
// get the client's rights. Without a whole path, they fail with ERROR_INVALID_NAME.
namespace common::util {

// A program of Windows, such as cmd.exe.
std::filesystem::path systemProgram(const char* name);

// The program on a command line.
std::filesystem::path programOf(const std::wstring& commandLine);
// Whether the program on a command line lies in the running program's folder.
bool isOwnCommand(const std::wstring& commandLine);

struct ProgramStart {
    // Begins with the program.
    std::wstring commandLine;
    DWORD flags = 0;
    // The user's token. Null for this process's user.
    HANDLE token = nullptr;
    void* environment = nullptr;
    // The program's current folder. When empty, a program of Windows starts in the system folder, and others
    // in this process's current folder.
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
// Starts the program as a user who signs in for it.
bool startProgramAs(const SignIn& who, const std::filesystem::path& program, ProgramStart start,
                    PROCESS_INFORMATION& information);

// Starts the program by the Windows shell, as if a user had chosen the verb.
bool openProgram(LPCWSTR verb, const std::filesystem::path& program, const std::wstring& arguments,
                 const std::wstring& folder, int show, ScopedHandle& process);

// Starts the program with an administrator's rights. Windows may ask the user for them. After a refusal,
// GetLastError() is ERROR_CANCELLED.
inline bool startElevated(const std::filesystem::path& program, const std::wstring& arguments,
                          ScopedHandle& process, const std::wstring& folder = {}) {
    return openProgram(L"runas", program, arguments, folder, SW_SHOWNORMAL, process);
}

// Opens the page in the user's browser. The caller has checked that it is a web address.
void openWebPage(const std::wstring& address);

// Null when that fails.
HMODULE loadModule(const std::filesystem::path& library);

} // namespace common::util

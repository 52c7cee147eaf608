#pragma once

#include <chrono>
#include <filesystem>
#include <string>
#include <vector>

#include "windows.h"
#include "wtsapi32.h"

// Finds, starts and ends processes in Windows sessions. Names are compared without their letter case.
namespace common::wts {

constexpr DWORD noProcess = 0xFFFFFFFF;
// The session of the services. No user signs in there.
constexpr DWORD servicesSession = 0;

struct StartedProcess {
    DWORD sessionId = 0xFFFFFFFF;
    DWORD processId = noProcess;
};

DWORD FindProcessByName(const std::wstring& name);
DWORD FindProcessInSession(DWORD sessionId, const std::wstring& name);
// Whether a user has a desktop in the session, on which programs can open windows.
bool HasDesktop(DWORD sessionId);
// The processes that run from this file, ordered by id.
std::vector<DWORD> FindProcessesByPath(const std::filesystem::path& path);
// The path of the process's program, or empty.
std::filesystem::path GetProcessImagePath(DWORD processId);

// Whether the entry is the logon process of the requested session, and that is in use. For noSession, it must
// be the session of the computer's own screen.
bool MatchProcess(DWORD requestedSessionId, const WTS_PROCESS_INFOW& entry);

// Starts a program as the system account, on the session's desktop. After 750 ms without a logon process
// there, it takes the one of any session. After 1500 ms, the program gets this process's own rights. The
// caller closes both handles.
bool CreateProcessInSession(DWORD sessionId, const std::wstring& commandLine,
                            PROCESS_INFORMATION& information);
// Starts a program as the user of another process in that session. Without such a process, GetLastError() is
// ERROR_NO_SUCH_LOGON_SESSION.
bool RunProcessWithSimilarUser(DWORD sessionId, const std::wstring& processName,
                               const std::filesystem::path& application, const std::wstring& commandLine,
                               StartedProcess& started);
// Starts a program as this process's user.
bool RunProcess(const std::wstring& commandLine, StartedProcess& started);

// Ends a process, and does not wait for it. Returns whether the process could be opened.
bool KillProcessAsync(DWORD processId);
// Ends the processes that run from this file. Returns the result for the last one, and false when there was
// none.
bool KillProcessesByPath(const std::filesystem::path& path);
// Ends all processes below the folder, except this one. Each has `patience` to end by itself, and is then
// ended. Waits for each end, up to the limit.
void KillProcessesInFolder(const std::filesystem::path& folder, std::chrono::milliseconds limit,
                           std::chrono::milliseconds patience = {});
// Ends the processes with this name in folders of the company. Other companies' processes go on.
bool KillProcessByNameUnderCompanyId(const std::wstring& executableName, const std::string& companyId);

} // namespace common::wts

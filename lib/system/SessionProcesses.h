#pragma once

#include <chrono>
#include <filesystem>
#include <string>
#include <vector>

#include "windows.h"
#include "wtsapi32.h"

// Processes across the sessions: found, started as the right user, and ended. Names are compared without
// regard to letter case.
namespace common::wts {

constexpr DWORD noProcess = 0xFFFFFFFF;
// Where nobody signs in or out.
constexpr DWORD servicesSession = 0;

struct StartedProcess {
    DWORD sessionId = 0xFFFFFFFF;
    DWORD processId = noProcess;
};

DWORD FindProcessByName(const std::wstring& name);
DWORD FindProcessInSession(DWORD sessionId, const std::wstring& name);
// Whether somebody has a desktop there, and programs their windows.
bool HasDesktop(DWORD sessionId);
// All that run from this very file, in the order of their ids.
std::vector<DWORD> FindProcessesByPath(const std::filesystem::path& path);
// Empty when it is unknown.
std::filesystem::path GetProcessImagePath(DWORD processId);

// Whether the entry is the logon process of the requested session, which somebody must be using. When any
// will do, it is that of the computer's own screen.
bool MatchProcess(DWORD requestedSessionId, const WTS_PROCESS_INFOW& entry);

// Starts a program as the system account on a session's desktop. A session without a logon process is given
// 750 ms, after which any will do; after 1500 ms the program gets this process's own rights. The caller
// closes both handles.
bool CreateProcessInSession(DWORD sessionId, const std::wstring& commandLine,
                            PROCESS_INFORMATION& information);
// Starts a program as the user who runs another one in that session. When it fails, the last error tells
// whether nobody is there: ERROR_NO_SUCH_LOGON_SESSION.
bool RunProcessWithSimilarUser(DWORD sessionId, const std::wstring& processName,
                               const std::filesystem::path& application, const std::wstring& commandLine,
                               StartedProcess& started);
// Starts a program as this process's user.
bool RunProcess(const std::wstring& commandLine, StartedProcess& started);

// Does not wait for the end. True when the process could be asked to end.
bool KillProcessAsync(DWORD processId);
// Ends what runs from this very file. The result is that of the last one, false when there was none.
bool KillProcessesByPath(const std::filesystem::path& path);
// Ends what runs from anywhere below the folder, but for this process, and waits for the end of each, but not
// longer than the limit. Before, it may have some time to end by itself.
void KillProcessesInFolder(const std::filesystem::path& folder, std::chrono::milliseconds limit,
                           std::chrono::milliseconds patience = {});
// Ends what runs under this name from below a folder of the company, and leaves other companies' processes
// alone.
bool KillProcessByNameUnderCompanyId(const std::wstring& executableName, const std::string& companyId);

} // namespace common::wts

#pragma once

// Windows sessions.
// Simulated: a table of the machine. The `machine` command changes it.

#include "windef.h"

constexpr HANDLE WTS_CURRENT_SERVER_HANDLE = nullptr;
constexpr DWORD WTS_CURRENT_SESSION = 0xFFFFFFFF;

enum WTS_CONNECTSTATE_CLASS {
    WTSActive = 0,
    WTSConnected = 1,
    WTSConnectQuery = 2,
    WTSDisconnected = 4,
};

// The values for WTSQuerySessionInformationW. The results are texts, except for the state
// (WTS_CONNECTSTATE_CLASS), the protocol (a WORD: 0 for the console, 2 for a remote desktop) and the session
// information (WTSINFOEXW).
enum WTS_INFO_CLASS {
    WTSUserName = 5,
    WTSWinStationName = 6,
    WTSDomainName = 7,
    WTSConnectState = 8,
    WTSClientProtocolType = 16,
    WTSSessionInfoEx = 25,
};

// On Windows 7, the meanings of these two are swapped.
constexpr LONG WTS_SESSIONSTATE_LOCK = 0;
constexpr LONG WTS_SESSIONSTATE_UNLOCK = 1;

// Times are in units of 100 ns.
struct WTSINFOEX_LEVEL1_W {
    ULONG SessionId;
    WTS_CONNECTSTATE_CLASS SessionState;
    LONG SessionFlags;
    LARGE_INTEGER LastInputTime;
    LARGE_INTEGER CurrentTime;
};
union WTSINFOEX_LEVEL_W {
    WTSINFOEX_LEVEL1_W WTSInfoExLevel1;
};
struct WTSINFOEXW {
    DWORD Level;
    WTSINFOEX_LEVEL_W Data;
};

struct WTS_SESSION_INFOW {
    DWORD SessionId;
    LPWSTR pWinStationName;
    WTS_CONNECTSTATE_CLASS State;
};

struct WTS_PROCESS_INFOW {
    DWORD SessionId;
    DWORD ProcessId;
    LPWSTR pProcessName;
};

// The data of a session change, for Windows services.
struct WTSSESSION_NOTIFICATION {
    DWORD cbSize;
    DWORD dwSessionId;
};

// Release the results with WTSFreeMemory.
BOOL WTSEnumerateSessionsW(HANDLE server, DWORD reserved, DWORD version, WTS_SESSION_INFOW** sessions,
                           DWORD* count);
BOOL WTSEnumerateProcessesW(HANDLE server, DWORD reserved, DWORD version, WTS_PROCESS_INFOW** processes,
                            DWORD* count);
BOOL WTSQuerySessionInformationW(HANDLE server, DWORD session, WTS_INFO_CLASS what, LPWSTR* value,
                                 DWORD* bytes);
void WTSFreeMemory(void* memory);

// Returns WTS_CURRENT_SESSION while no session uses the computer's own screen.
DWORD WTSGetActiveConsoleSessionId();

// Returns the token of the session's user. Only for the system account.
BOOL WTSQueryUserToken(ULONG session, HANDLE* token);

// The window then gets WM_WTSSESSION_CHANGE.
constexpr DWORD NOTIFY_FOR_THIS_SESSION = 0;
constexpr DWORD NOTIFY_FOR_ALL_SESSIONS = 1;
BOOL WTSRegisterSessionNotification(HWND window, DWORD flags);
BOOL WTSUnRegisterSessionNotification(HWND window);

#pragma once

// Windows sessions.
// Simulated: a table of the machine, which the `machine` command changes.

#include "windef.h"

constexpr HANDLE WTS_CURRENT_SERVER_HANDLE = nullptr;
constexpr DWORD WTS_CURRENT_SESSION = 0xFFFFFFFF;

enum WTS_CONNECTSTATE_CLASS {
    WTSActive = 0,
    WTSConnected = 1,
    WTSConnectQuery = 2,
    WTSDisconnected = 4,
};

// What WTSQuerySessionInformationW can be asked, and what it hands out: texts, but for the state (a
// WTS_CONNECTSTATE_CLASS), the protocol (a WORD: 0 for the console, 2 for a remote desktop) and the rest (a
// WTSINFOEXW).
enum WTS_INFO_CLASS {
    WTSUserName = 5,
    WTSWinStationName = 6,
    WTSDomainName = 7,
    WTSConnectState = 8,
    WTSClientProtocolType = 16,
    WTSSessionInfoEx = 25,
};

// Windows 7 says the one for the other.
constexpr LONG WTS_SESSIONSTATE_LOCK = 0;
constexpr LONG WTS_SESSIONSTATE_UNLOCK = 1;

// Its times are in units of 100 ns.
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

// What has happened to which session, for services that hear of it.
struct WTSSESSION_NOTIFICATION {
    DWORD cbSize;
    DWORD dwSessionId;
};

// What these hand out is released with WTSFreeMemory.
BOOL WTSEnumerateSessionsW(HANDLE server, DWORD reserved, DWORD version, WTS_SESSION_INFOW** sessions,
                           DWORD* count);
BOOL WTSEnumerateProcessesW(HANDLE server, DWORD reserved, DWORD version, WTS_PROCESS_INFOW** processes,
                            DWORD* count);
BOOL WTSQuerySessionInformationW(HANDLE server, DWORD session, WTS_INFO_CLASS what, LPWSTR* value,
                                 DWORD* bytes);
void WTSFreeMemory(void* memory);

// WTS_CURRENT_SESSION while no session is attached to the computer's own screen.
DWORD WTSGetActiveConsoleSessionId();

// The token of the session's user, for the system account only.
BOOL WTSQueryUserToken(ULONG session, HANDLE* token);

// The window gets WM_WTSSESSION_CHANGE.
constexpr DWORD NOTIFY_FOR_THIS_SESSION = 0;
constexpr DWORD NOTIFY_FOR_ALL_SESSIONS = 1;
BOOL WTSRegisterSessionNotification(HWND window, DWORD flags);
BOOL WTSUnRegisterSessionNotification(HWND window);

#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <vector>

#include "platform/state/Accounts.h"
#include "wtsapi32.h"

namespace platform {

// A Windows session of the simulated machine. Session 0 has the Windows services, one session has the
// computer's own screen, and any number can be remote. Ids are not used again before the next restart.
struct Session {
    DWORD id;
    std::wstring station;
    // Empty while the logon screen waits for a user.
    std::optional<Account> user;
    WTS_CONNECTSTATE_CLASS state;
    bool locked;
    bool remote;
    // In seconds since 1970.
    std::int64_t began;
};

std::vector<Session> sessions();
std::optional<Session> findSession(DWORD id);
std::optional<Session> consoleSession();

// Adds a session, with a signed-in user or with the logon screen.
DWORD addSession(std::wstring_view station, const std::optional<Account>& user, bool remote);

// Sets the sessions as after a start: session 0, and the default user at the console.
void resetSessions();

// The text in the journal, and the time since Ctrl+Alt+Del was last pressed.
constexpr auto ctrlAltDel = "Ctrl+Alt+Del";
std::optional<std::chrono::milliseconds> sinceCtrlAltDel();

// The programs of Windows that run in a session. They are only entries of the machine, without a process on
// the host. They can be listed and opened, and have a token. winlogon.exe runs in every session except 0,
// explorer.exe while a user is signed in, and LogonUI.exe while the screen is locked, waits for a user, or
// shows the page of Ctrl+Alt+Del.
struct ShellProcess {
    DWORD id;
    DWORD session;
    std::wstring name;
    Account user;
};

// The host's process ids are always smaller.
constexpr DWORD firstShellProcess = 0x40000000;

std::vector<ShellProcess> shellProcesses();
std::optional<ShellProcess> findShellProcess(DWORD id);

} // namespace platform

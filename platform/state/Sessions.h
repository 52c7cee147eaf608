#pragma once

#include <chrono>
#include <optional>
#include <string>
#include <vector>

#include "platform/state/Accounts.h"
#include "wtsapi32.h"

namespace platform {

// A Windows session of the simulated machine: 0 for the services, one at the computer's own screen, any
// number of remote ones. An id is not used again before the machine restarts.
struct Session {
    DWORD id;
    std::wstring station;
    // Nobody while the logon screen waits for a user.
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

// Adds a session, with its user signed in or with the logon screen.
DWORD addSession(std::wstring_view station, const std::optional<Account>& user, bool remote);

// The machine as it is after a start: services, and the default user signed in at the console.
void resetSessions();

// What the journal calls it, and how long ago it was pressed, if ever.
constexpr auto ctrlAltDel = "Ctrl+Alt+Del";
std::optional<std::chrono::milliseconds> sinceCtrlAltDel();

// The programs of the system that run in a session. They are entries of the machine without a process of the
// host: they can be listed, opened and asked for their token, and they last as long as their session shows
// them. winlogon.exe runs in every session but 0, explorer.exe for a signed-in user, LogonUI.exe while the
// screen is locked or waits for a user, and with the page that Ctrl+Alt+Del opens for some seconds.
struct ShellProcess {
    DWORD id;
    DWORD session;
    std::wstring name;
    Account user;
};

// The host gives no process an id from here on.
constexpr DWORD firstShellProcess = 0x40000000;

std::vector<ShellProcess> shellProcesses();
std::optional<ShellProcess> findShellProcess(DWORD id);

} // namespace platform

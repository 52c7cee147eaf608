#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/machine/Accounts.h"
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
};

std::vector<Session> sessions();
std::optional<Session> findSession(DWORD id);
std::optional<Session> consoleSession();

// What the user of a session does. Every process of the machine is told. False when it can't be done as
// things are, such as unlocking what is not locked.
bool lockSession(DWORD id);
bool unlockSession(DWORD id);
// Ends the session with the processes that run in it. The console gets a new one with the logon screen.
bool signOut(DWORD id);
// Returns the session: the console's when its logon screen waits, or a new remote one.
std::optional<DWORD> signIn(const Account& account, bool remote);

// The machine as it is after a start: services, and the default user signed in at the console.
void resetSessions();

// The programs of the system that run in a session. They are entries of the machine without a process of the
// host: they can be listed, opened and asked for their token, and they last as long as their session shows
// them. winlogon.exe runs in every session but 0, explorer.exe for a signed-in user, LogonUI.exe while the
// screen is locked or waits for a user.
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

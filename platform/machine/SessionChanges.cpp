#include "platform/machine/SessionChanges.h"

#include <algorithm>
#include <chrono>
#include <set>
#include <thread>

#include "platform/desktop/MachineMessages.h"
#include "platform/machine/RunOnce.h"
#include "platform/machine/ServiceControl.h"
#include "platform/state/Database.h"
#include "platform/state/Wallpaper.h"
#include "platform/system/ProcessTable.h"
#include "platform/system/Shutdown.h"
#include "processthreadsapi.h"
#include "winbase.h"
#include "winuser.h"

namespace platform {
namespace {

using namespace std::chrono_literals;

// When their session ends, programs have this much time to end by themselves.
constexpr auto patience = 5s;

void tell(DWORD session, DWORD change) {
    announceWallpaper();
    postToSession(session, WM_WTSSESSION_CHANGE, change, session);
    for (const auto& service : services()) {
        if (!service.isStopped() && (service.status.dwControlsAccepted & SERVICE_ACCEPT_SESSIONCHANGE)) {
            postControl(service.id, {SERVICE_CONTROL_SESSIONCHANGE, change, session});
        }
    }
}

bool setLocked(DWORD id, bool locked) {
    const int changed =
        database::run("UPDATE session SET locked = ? WHERE id = ? AND locked != ? AND account IS NOT NULL",
                      locked, id, locked);
    if (changed) tell(id, locked ? WTS_SESSION_LOCK : WTS_SESSION_UNLOCK);
    return changed > 0;
}

// The programs of the client in a session. A shell or terminal that uses this machine is not included.
std::vector<DWORD> programsOf(DWORD session) {
    std::vector<DWORD> programs;
    for (const auto& process : runningProcesses()) {
        if (process.identity.session == session && process.executable.extension() == ".exe" &&
            process.id != GetCurrentProcessId()) {
            programs.push_back(process.id);
        }
    }
    return programs;
}

// The session in which the user is still signed in after another user has taken the console.
std::optional<DWORD> sessionLeftBy(const Account& account) {
    for (const auto& session : sessions()) {
        if (session.station.empty() && session.user && session.user->sid == account.sid) return session.id;
    }
    return std::nullopt;
}

void end(DWORD id) {
    const HANDLE process = OpenProcess(PROCESS_TERMINATE, FALSE, id);
    if (!process) return;
    TerminateProcess(process, 0);
    CloseHandle(process);
}

} // namespace

bool lockSession(DWORD id) {
    return setLocked(id, true);
}
bool unlockSession(DWORD id) {
    return setLocked(id, false);
}

void announceEnd(DWORD session, DWORD reason) {
    postToSession(session, WM_QUERYENDSESSION, 0, reason);
    postToSession(session, WM_ENDSESSION, TRUE, reason);
}

void endPrograms(DWORD session, DWORD reason) {
    closeSession(session);
    // A program without a window can't be told. It ends last, since the others may need it. A program that
    // opens a window later is told in the next round.
    std::set<DWORD> told;
    for (const auto id : programsOf(session)) {
        if (postToProcess(id, WM_NULL, 0, 0)) told.insert(id);
    }
    announceEnd(session, reason);
    const auto isAwaited = [&](DWORD id) {
        return told.count(id) || (postToProcess(id, WM_ENDSESSION, TRUE, reason) && told.insert(id).second);
    };
    const auto deadline = std::chrono::steady_clock::now() + patience;
    auto programs = programsOf(session);
    while (std::count_if(programs.begin(), programs.end(), isAwaited) > 0 &&
           std::chrono::steady_clock::now() < deadline) {
        std::this_thread::sleep_for(20ms);
        programs = programsOf(session);
    }
    for (const auto id : programs) end(id);
}

bool signOut(DWORD id) {
    const auto session = findSession(id);
    if (!session || !session->user) return false;
    endPrograms(id, ENDSESSION_LOGOFF);

    database::Transaction transaction;
    if (database::run("DELETE FROM session WHERE id = ?", id) == 0) return false;
    if (session->station == L"Console") addSession(L"Console", std::nullopt, false);
    transaction.commit();
    tell(id, WTS_SESSION_LOGOFF);
    return true;
}

std::optional<DWORD> signIn(const Account& account, bool remote) {
    database::Transaction transaction;
    DWORD id;
    if (remote) {
        id = addSession(L"RDP-Tcp", account, true);
        database::run("UPDATE session SET station = station || '#' || id WHERE id = ?", id);
    } else {
        const auto console = consoleSession();
        if (!console || console->user) return std::nullopt;
        if (sessionLeftBy(account)) {
            transaction.commit();
            return switchUser(account);
        }
        id = console->id;
        database::run("UPDATE session SET account = ?, state = ? WHERE id = ?", account.sid, WTSActive, id);
    }
    transaction.commit();
    tell(id, WTS_SESSION_LOGON);
    runOnce(findSession(id).value());
    return id;
}

std::optional<DWORD> switchUser(const Account& account) {
    const auto former = consoleSession();
    if (!former || (former->user && former->user->sid == account.sid)) return std::nullopt;
    // The session of the logon screen ends, with its programs.
    if (!former->user) endPrograms(former->id, ENDSESSION_LOGOFF);

    database::Transaction transaction;
    if (former->user) {
        database::run("UPDATE session SET station = '', state = ?, locked = 1 WHERE id = ?", WTSDisconnected,
                      former->id);
    } else {
        database::run("DELETE FROM session WHERE id = ?", former->id);
    }
    auto id = sessionLeftBy(account);
    const bool isNew = !id;
    if (id) {
        database::run("UPDATE session SET station = 'Console', state = ?, locked = 0 WHERE id = ?", WTSActive,
                      *id);
    } else {
        id = addSession(L"Console", account, false);
    }
    transaction.commit();
    if (former->user) {
        tell(former->id, WTS_SESSION_LOCK);
        tell(former->id, WTS_CONSOLE_DISCONNECT);
    }
    tell(*id, WTS_CONSOLE_CONNECT);
    tell(*id, isNew ? WTS_SESSION_LOGON : WTS_SESSION_UNLOCK);
    if (isNew) runOnce(findSession(*id).value());
    return id;
}

} // namespace platform

/*
 * Shuts the simulated machine down and starts it again. Both ways lead through shutDown, which
 * ends programs and services first and only then brings the stored state to that of a stopped
 * machine. Its Shutdown object lasts until it returns, so a restart starts the services after the
 * shutdown is over.
 */
#include "platform/machine/Restart.h"

#include <chrono>
#include <thread>

#include "platform/machine/RunOnce.h"
#include "platform/machine/ServiceControl.h"
#include "platform/machine/SessionChanges.h"
#include "platform/machine/Supervisor.h"
#include "platform/state/Database.h"
#include "platform/state/PendingDeletions.h"
#include "platform/state/Registry.h"
#include "platform/state/Wallpaper.h"
#include "platform/system/Journal.h"
#include "platform/system/Process.h"
#include "platform/system/Shutdown.h"
#include "platform/system/TickCount.h"

namespace platform {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

void endSessions() {
    for (const auto& session : sessions()) {
        // Session 0 is left for later, so that the services can first end by themselves in
        // endServices.
        if (session.id != 0) endPrograms(session.id, 0);
    }
}

template <typename Condition>
bool waitUntil(Clock::time_point end, Condition isMet) {
    // The condition comes before the clock, so one that is already met counts even after the end
    // time.
    while (!isMet()) {
        if (Clock::now() > end) return false;
        std::this_thread::sleep_for(20ms);
    }
    return true;
}

// A service that accepts the control gets a moment to react, and then time to end by itself.
void endServices(DWORD control, DWORD accepted, Clock::duration patience) {
    // All services share this start. Ten services with a patience of 75 s take about 75 s
    // together, not 750 s.
    const auto start = Clock::now();
    std::vector<ServiceId> told;
    for (const auto& service : services()) {
        if (service.isStopped() || !(service.status.dwControlsAccepted & accepted)) continue;
        postControl(service.id, {control});
        told.push_back(service.id);
    }
    for (const auto id : told) {
        // A service that has stopped or vanished counts as being in the wanted state, or the wait
        // would last until its limit.
        const auto isIn = [id](DWORD state) {
            const auto service = findService(id);
            return !service || service->isStopped() || service->status.dwCurrentState == state;
        };
        // A service that shows no reaction within 5 s gets no further time.
        if (waitUntil(start + 5s, [&] { return isIn(SERVICE_STOP_PENDING); }))
            waitUntil(start + patience, [&] { return isIn(SERVICE_STOPPED); });
    }
}

void end(const std::optional<ProcessKey>& process) {
    if (!process || !isRunning(*process)) return;
    // The process may end after the check above, so the result of opening it is tested, too.
    if (const auto running = HostProcess::open(process->id)) running->terminate(ERROR_PROCESS_ABORTED);
}

void endServices() {
    endServices(SERVICE_CONTROL_PRESHUTDOWN, SERVICE_ACCEPT_PRESHUTDOWN, 75s);
    endServices(SERVICE_CONTROL_SHUTDOWN, SERVICE_ACCEPT_SHUTDOWN, 20s);
    // Takes whatever is left: services that accept neither control and those that used up their
    // time.
    killServices();
}

void forgetServices() {
    // Services that were deleted while running kept their rows until now.
    database::run("DELETE FROM service WHERE deleted");
    database::run(
        "UPDATE service SET state = ?, process = NULL, supervisor = NULL, connected = 0, failures = 0,"
        " automatic = 0, exit_code = ?",
        SERVICE_STOPPED, ERROR_SERVICE_NEVER_STARTED);
}

void startServices() {
    // Needed after forgetServices, which cleared the mark for every service.
    database::run("UPDATE service SET automatic = (start = ?)", SERVICE_AUTO_START);
    keepServicesSupervised();
}

bool shutDown(const char* entry) {
    const Shutdown shutdown;
    if (!shutdown.isOurs()) return false;
    journal(entry);
    endSessions();
    endServices();
    // Ending services may have started or left other programs.
    for (const auto& session : sessions()) endPrograms(session.id, 0);

    // Comes after the programs have ended, so they no longer hold these files open.
    deletePendingFiles();
    registry::deleteVolatileKeys();
    resetSessions();
    announceWallpaper();
    forgetServices();
    return true;
}

} // namespace

void killServices() {
    for (const auto& service : services()) {
        end(service.process);
        end(service.supervisor);
    }
}

bool shutDownMachine() {
    return shutDown("The machine shuts down.");
}

bool restartMachine() {
    if (!shutDown("The machine restarts.")) return false;
    noteMachineStart();
    startServices();
    if (const auto session = consoleSession(); session && session->user) runOnce(*session);
    return true;
}

} // namespace platform

#include "platform/machine/Supervisor.h"

#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <thread>

#include "platform/state/Database.h"
#include "platform/system/CommandLine.h"
#include "platform/system/Launch.h"
#include "platform/system/Shutdown.h"
#include "platform/system/SystemPrograms.h"
#include "sysinfoapi.h"
#include "text/Text.h"

namespace platform {
namespace {

using namespace std::chrono_literals;
using std::chrono::milliseconds;

// The time that a process has to end after it has reported its stop.
constexpr int secondsToLeave = 20;

std::int64_t now() {
    const auto time = std::chrono::steady_clock::now().time_since_epoch();
    return std::chrono::duration_cast<milliseconds>(time).count();
}

// The working folder of services.
std::filesystem::path systemFolder() {
    wchar_t folder[4096] = {};
    GetSystemDirectoryW(folder, std::size(folder));
    return text::toUtf8(folder);
}

std::shared_ptr<HostProcess> launchProgram(std::vector<std::wstring> arguments, EnvironmentList environment) {
    arguments.insert(arguments.begin(), L"services.exe");
    Launch what{std::move(arguments), systemIdentity()};
    what.program = systemPrograms() / "services.exe";
    what.folder = systemFolder();
    what.environment = std::move(environment);
    what.isDetached = true;
    std::shared_ptr<HostProcess> process;
    launch(what, process);
    return process;
}

// Decides when and whether a service is started again.
struct Recovery {
    explicit Recovery(ServiceId id) {
        auto rows = database::query(
            "SELECT start, reset_period, actions, failures, failed_at, errors_are_failures FROM service"
            " WHERE id = ?",
            id);
        if (!rows.next()) return;
        database::Blob data;
        std::tie(start, resetPeriod, data, failures, failedAt, errorsAreFailures) =
            rows.values<DWORD, DWORD, database::Blob, std::size_t, std::int64_t, bool>();
        actions.resize(data.size() / sizeof(SC_ACTION));
        std::copy_n(data.data(), actions.size() * sizeof(SC_ACTION), reinterpret_cast<BYTE*>(actions.data()));
    }

    void countFailure() {
        const auto passed = now() - failedAt;
        // The host's clock starts again at 0 when the host restarts.
        const bool isForgotten =
            passed < 0 || (resetPeriod != INFINITE && passed >= std::int64_t{resetPeriod} * 1000);
        failures = isForgotten ? 1 : failures + 1;
        failedAt = now();
    }

    SC_ACTION action() const {
        if (actions.empty() || failures == 0) return {SC_ACTION_NONE, 0};
        return actions[std::min(failures, actions.size()) - 1];
    }
    bool isWanted() const { return start != SERVICE_DISABLED && action().Type == SC_ACTION_RESTART; }
    bool isDue() const {
        const auto passed = now() - failedAt;
        return passed < 0 || passed >= std::int64_t{action().Delay};
    }

    DWORD start = SERVICE_DISABLED;
    DWORD resetPeriod = 0;
    std::vector<SC_ACTION> actions;
    std::size_t failures = 0;
    std::int64_t failedAt = 0;
    bool errorsAreFailures = false;
};

// The service's process has ended, with or without a report.
void noteEnd(const Service& service) {
    Recovery recovery(service.id);
    // A failed start is reported to the caller, who decides what to do. It does not count as a failure of the
    // service.
    const bool isFailure = service.isStopped() ? service.isConnected && recovery.errorsAreFailures &&
                                                     service.status.dwWin32ExitCode != ERROR_SUCCESS
                                               : service.isConnected || service.isAutomatic;
    if (isFailure) recovery.countFailure();
    if (!service.isStopped()) {
        database::run(
            "UPDATE service SET state = ?, controls = 0, exit_code = ?, check_point = 0, wait_hint = 0"
            " WHERE id = ?",
            SERVICE_STOPPED, isFailure ? ERROR_PROCESS_ABORTED : ERROR_SERVICE_REQUEST_TIMEOUT, service.id);
    }
    database::run(
        "UPDATE service SET process = NULL, automatic = ?, failures = ?, failed_at = ? WHERE id = ?",
        isFailure && recovery.isWanted(), recovery.failures, recovery.failedAt, service.id);
}

class Supervisor {
public:
    explicit Supervisor(ServiceId id) : _id(id) {}

    void run() {
        if (!takeOver()) return;
        while (machineExists()) {
            const auto [task, process] = nextTask();
            switch (task) {
                case Task::Start:
                    start();
                    break;
                case Task::Watch:
                    watch(HostProcess::open(process.id));
                    break;
                case Task::Wait:
                    std::this_thread::sleep_for(50ms);
                    break;
                case Task::Leave:
                    return;
            }
        }
    }

private:
    enum class Task { Start, Watch, Wait, Leave };

    // Makes sure that only one supervisor is active.
    bool takeOver() const {
        database::Transaction transaction;
        const auto service = findService(_id);
        if (!service || (service->supervisor && isRunning(*service->supervisor))) return false;
        database::run("UPDATE service SET supervisor = ? WHERE id = ?", _self.number(), _id);
        transaction.commit();
        return true;
    }

    std::pair<Task, ProcessKey> nextTask() const {
        database::Transaction transaction;
        auto service = findService(_id);
        if (service && service->process) {
            if (isRunning(*service->process)) return {Task::Watch, *service->process};
            noteEnd(*service);
            service = findService(_id);
        }
        if (!service) return {Task::Leave, {}};

        auto task = Task::Leave;
        if (!service->isStopped()) {
            task = Task::Start;
        } else if (service->isAutomatic && !Shutdown::isUnderWay()) {
            task = Recovery(_id).isDue() ? Task::Start : Task::Wait;
        }
        if (task == Task::Start && service->isStopped()) {
            database::run("UPDATE service SET state = ?, arguments = '', connected = 0 WHERE id = ?",
                          SERVICE_START_PENDING, _id);
        } else if (task == Task::Leave) {
            // In the same transaction: a process that starts the service now must see that it needs a new
            // supervisor.
            database::run("UPDATE service SET supervisor = NULL, automatic = 0 WHERE id = ?", _id);
        }
        transaction.commit();
        return {task, {}};
    }

    void start() const {
        const auto process = launchProgram({L"run", std::to_wstring(_id), std::to_wstring(_self.number())},
                                           Launch::currentEnvironment());
        if (process) return watch(process);
        if (const auto service = findService(_id)) noteEnd(*service);
    }

    // Waits until the process ends.
    void watch(const std::shared_ptr<HostProcess>& process) const {
        // The process is just ending.
        if (!process) return std::this_thread::sleep_for(10ms);
        for (int seconds = 0; !process->wait(1s).value_or(true);) {
            const auto service = machineExists() ? findService(_id) : std::nullopt;
            const bool isLeaving = !service || service->isStopped() || !service->process ||
                                   service->process->number() != process->key().number();
            seconds = isLeaving ? seconds + 1 : 0;
            if (seconds > secondsToLeave || !machineExists()) process->terminate(ERROR_PROCESS_ABORTED);
        }
    }

    const ServiceId _id;
    const ProcessKey _self = currentProcess();
};

} // namespace

void keepSupervised(const Service& service) {
    const bool isNeeded = !service.isStopped() || service.isAutomatic || service.process;
    if (!isNeeded || (service.supervisor && isRunning(*service.supervisor)) || Shutdown::isUnderWay()) return;
    launchProgram({L"supervise", std::to_wstring(service.id)}, environmentOf(systemIdentity()));
}

void keepServicesSupervised() {
    for (const auto& service : services()) keepSupervised(service);
}

void supervise(ServiceId service) {
    Supervisor(service).run();
}

void becomeService(ServiceId id, const ProcessKey& supervisor) {
    std::vector<std::string> arguments;
    {
        database::Transaction transaction;
        const auto service = findService(id);
        // The supervisor may have been killed and replaced since.
        const bool isWanted = service && !service->process && !service->isStopped() && service->supervisor &&
                              service->supervisor->number() == supervisor.number();
        if (!isWanted) return;
        // Store the process before the real program begins, so that every process of a service is always
        // known.
        database::run("UPDATE service SET process = ?, connected = 0 WHERE id = ?", currentProcess().number(),
                      id);
        transaction.commit();
        for (const auto& argument : splitCommandLine(service->command))
            arguments.push_back(text::toUtf8(argument));
    }
    std::vector<char*> pointers;
    for (auto& argument : arguments) pointers.push_back(argument.data());
    pointers.push_back(nullptr);
    execv(findProgram(arguments.front()).c_str(), pointers.data());
}

} // namespace platform

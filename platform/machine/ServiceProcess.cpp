#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <atomic>
#include <future>
#include <memory>
#include <system_error>
#include <thread>

#include "platform/machine/ServiceControl.h"
#include "platform/machine/Supervisor.h"
#include "platform/state/Database.h"
#include "platform/system/CommandLine.h"
#include "platform/system/Errors.h"
#include "platform/system/Process.h"
#include "winbase.h"
#include "wtsapi32.h"

// The functions for the process of a service.
namespace {

using namespace platform;
using namespace std::chrono_literals;

// The status handle of the service in this process.
struct Status final : Object {
    explicit Status(ServiceId id) : id(id) {}

    const ServiceId id;
};

class Dispatcher {
public:
    explicit Dispatcher(const Service& service) : _id(service.id), _socket(service.id) {}
    ~Dispatcher() { close(_stopped); }

    ServiceId id() const { return _id; }
    void setHandler(LPHANDLER_FUNCTION_EX handler, void* context) {
        _context = context;
        _handler = handler;
    }
    void onStopped() const { eventfd_write(_stopped, 1); }

    void run(LPSERVICE_MAIN_FUNCTIONW serviceMain, std::vector<std::wstring> arguments);

private:
    DWORD handle(const ServiceControl& control) const;
    void watchSupervisor();

    const ServiceId _id;
    const ServiceSocket _socket;
    const int _stopped = eventfd(0, EFD_CLOEXEC);
    std::atomic<LPHANDLER_FUNCTION_EX> _handler = nullptr;
    std::atomic<void*> _context = nullptr;
    std::shared_ptr<HostProcess> _supervisor;
};

// Set once, since a process has at most one service. Never destroyed: the service's threads may still use it.
std::atomic<Dispatcher*> dispatcher = nullptr;

void Dispatcher::run(LPSERVICE_MAIN_FUNCTIONW serviceMain, std::vector<std::wstring> arguments) {
    std::packaged_task<void()> task([serviceMain, arguments = std::move(arguments)]() mutable {
        std::vector<LPWSTR> pointers;
        for (auto& argument : arguments) pointers.push_back(argument.data());
        pointers.push_back(nullptr);
        serviceMain(static_cast<DWORD>(arguments.size()), pointers.data());
    });
    const auto ended = task.get_future();
    std::thread(std::move(task)).detach();

    while (true) {
        watchSupervisor();
        pollfd sources[] = {{_stopped, POLLIN, 0},
                            {_socket.descriptor(), POLLIN, 0},
                            {_supervisor ? _supervisor->descriptor() : -1, POLLIN, 0}};
        // Without a supervisor, check regularly for a new one.
        if (poll(sources, std::size(sources), _supervisor ? -1 : 500) < 0) continue;
        if (sources[0].revents) break;
        if (sources[1].revents) _socket.handleNext([this](const auto& control) { return handle(control); });
    }
    // The main function has reported the end of the service. Give it some time to return.
    ended.wait_for(5s);
}

DWORD Dispatcher::handle(const ServiceControl& control) const {
    const auto handler = _handler.load();
    if (!handler) return ERROR_SERVICE_CANNOT_ACCEPT_CTRL;
    WTSSESSION_NOTIFICATION session{sizeof(session), control.session};
    const bool isAboutSession = control.control == SERVICE_CONTROL_SESSIONCHANGE;
    return handler(control.control, control.eventType, isAboutSession ? &session : nullptr, _context);
}

void Dispatcher::watchSupervisor() {
    if (_supervisor && !_supervisor->hasEnded()) return;
    _supervisor = nullptr;
    // Without the machine, no other process would end this one.
    if (!machineExists()) _exit(1);
    database::errorCodeOf([this]() -> DWORD {
        const auto service = findService(_id);
        if (!service) return ERROR_SUCCESS;
        if (service->supervisor && isRunning(*service->supervisor)) {
            _supervisor = HostProcess::open(service->supervisor->id);
        } else {
            keepSupervised(*service);
        }
        return ERROR_SUCCESS;
    });
}

DWORD dispatch(LPSERVICE_MAIN_FUNCTIONW serviceMain) {
    const auto self = currentProcess();
    const auto service = findService(self);
    // The service manager has given up a process that took too long.
    if (!service || service->isStopped()) return ERROR_FAILED_SERVICE_CONTROLLER_CONNECT;
    if (service->isConnected) return ERROR_SERVICE_ALREADY_RUNNING;

    // Set this first: controls are sent as soon as the service counts as connected.
    dispatcher = new Dispatcher(*service);
    database::run("UPDATE service SET connected = 1, automatic = 0 WHERE process = ?", self.number());
    auto arguments = splitCommandLine(L"service " + service->arguments);
    arguments.front() = service->name;
    dispatcher.load()->run(serviceMain, std::move(arguments));
    return ERROR_SUCCESS;
}

} // namespace

BOOL StartServiceCtrlDispatcherW(const SERVICE_TABLE_ENTRYW* table) {
    if (!table || !table->lpServiceProc) return succeeded(ERROR_INVALID_DATA);
    try {
        return succeeded(database::errorCodeOf([&] { return dispatch(table->lpServiceProc); }));
    } catch (const std::system_error&) {
        return succeeded(ERROR_FAILED_SERVICE_CONTROLLER_CONNECT);
    }
}

SERVICE_STATUS_HANDLE RegisterServiceCtrlHandlerExW(LPCWSTR, LPHANDLER_FUNCTION_EX handler, void* context) {
    const auto current = dispatcher.load();
    if (!current) {
        SetLastError(ERROR_SERVICE_NOT_IN_EXE);
        return nullptr;
    }
    current->setHandler(handler, context);
    return openHandle(std::make_shared<Status>(current->id()));
}

BOOL SetServiceStatus(SERVICE_STATUS_HANDLE handle, const SERVICE_STATUS* status) {
    const auto service = objectOf<Status>(handle);
    if (!service) return succeeded(ERROR_INVALID_HANDLE);
    const bool isStopped = status->dwCurrentState == SERVICE_STOPPED;
    const auto error = database::errorCodeOf([&]() -> DWORD {
        database::run(
            "UPDATE service SET state = ?, controls = ?, exit_code = ?, specific_exit_code = ?,"
            " check_point = ?, wait_hint = ? WHERE id = ? AND process = ?",
            status->dwCurrentState, isStopped ? 0 : status->dwControlsAccepted, status->dwWin32ExitCode,
            status->dwServiceSpecificExitCode, status->dwCheckPoint, status->dwWaitHint, service->id,
            currentProcess().number());
        return ERROR_SUCCESS;
    });
    if (isStopped) dispatcher.load()->onStopped();
    return succeeded(error);
}

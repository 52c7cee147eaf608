#include <chrono>
#include <filesystem>
#include <thread>

#include "platform/machine/ServiceControl.h"
#include "platform/machine/ServiceHandles.h"
#include "platform/machine/Supervisor.h"
#include "platform/system/CommandLine.h"
#include "platform/system/Launch.h"
#include "platform/system/Shutdown.h"
#include "text/Quoting.h"
#include "text/Text.h"

// Starts services and sends them controls.
namespace {

using namespace platform;

// The longest time for a start and for a control.
constexpr std::chrono::seconds patience(30);

// Returns when the service's process has called its dispatcher, or with the reason for a failure.
DWORD waitForStart(ServiceId id) {
    constexpr std::chrono::milliseconds interval(5);
    for (std::chrono::milliseconds passed(0); passed < patience; passed += interval) {
        const auto service = findService(id);
        if (!service || service->isConnected) return ERROR_SUCCESS;
        if (service->isStopped()) return service->status.dwWin32ExitCode;
        // A killed supervisor must be replaced.
        if (passed.count() % 1000 == 0) keepSupervised(*service);
        std::this_thread::sleep_for(interval);
    }
    database::run("UPDATE service SET state = ?, exit_code = ? WHERE id = ? AND NOT connected",
                  SERVICE_STOPPED, ERROR_SERVICE_REQUEST_TIMEOUT, id);
    return ERROR_SERVICE_REQUEST_TIMEOUT;
}

DWORD start(const Service& known, const std::wstring& arguments) {
    {
        database::Transaction transaction;
        const auto service = findService(known.id);
        if (!service || service->start == SERVICE_DISABLED) return ERROR_SERVICE_DISABLED;
        if (!service->isStopped()) return ERROR_SERVICE_ALREADY_RUNNING;
        if (Shutdown::isUnderWay()) return ERROR_SHUTDOWN_IN_PROGRESS;
        std::error_code ignored;
        const auto program = findProgram(text::toUtf8(splitCommandLine(service->command).front()));
        if (!std::filesystem::is_regular_file(program, ignored)) return ERROR_FILE_NOT_FOUND;
        // A former process that is still ending no longer belongs to the service.
        database::run(
            "UPDATE service SET state = ?, arguments = ?, exit_code = 0, specific_exit_code = 0,"
            " automatic = 0, process = NULL, connected = 0 WHERE id = ?",
            SERVICE_START_PENDING, arguments, service->id);
        transaction.commit();
    }
    return waitForStart(known.id);
}

struct ControlRule {
    DWORD control;
    DWORD access;
    // The control is only sent to a service that accepts this.
    DWORD accepted;
};
constexpr ControlRule controlRules[] = {
    {SERVICE_CONTROL_STOP, SERVICE_STOP, SERVICE_ACCEPT_STOP},
    {SERVICE_CONTROL_PAUSE, SERVICE_PAUSE_CONTINUE, SERVICE_ACCEPT_PAUSE_CONTINUE},
    {SERVICE_CONTROL_CONTINUE, SERVICE_PAUSE_CONTINUE, SERVICE_ACCEPT_PAUSE_CONTINUE},
    {SERVICE_CONTROL_INTERROGATE, SERVICE_INTERROGATE, 0},
    {SERVICE_CONTROL_PARAMCHANGE, SERVICE_PAUSE_CONTINUE, SERVICE_ACCEPT_PARAMCHANGE},
};

// Only the system sends other controls.
std::optional<ControlRule> ruleOf(DWORD control) {
    if (control >= SERVICE_CONTROL_USER && control <= 255)
        return ControlRule{control, SERVICE_USER_DEFINED_CONTROL, 0};
    for (const auto& rule : controlRules) {
        if (rule.control == control) return rule;
    }
    return std::nullopt;
}

DWORD control(const Service& service, const ControlRule& rule) {
    switch (service.status.dwCurrentState) {
        case SERVICE_STOPPED:
            return ERROR_SERVICE_NOT_ACTIVE;
        case SERVICE_START_PENDING:
        case SERVICE_STOP_PENDING:
            return ERROR_SERVICE_CANNOT_ACCEPT_CTRL;
    }
    if ((service.status.dwControlsAccepted & rule.accepted) != rule.accepted)
        return ERROR_INVALID_SERVICE_CONTROL;
    return sendControl(service.id, {rule.control}, patience);
}

} // namespace

BOOL StartServiceW(SC_HANDLE handle, DWORD count, LPCWSTR* arguments) {
    return withService(
        handle, SERVICE_START,
        [&](const Service& service) {
            return start(service, text::commandLine({arguments, arguments + (arguments ? count : 0)}));
        },
        ERROR_SERVICE_DISABLED);
}

BOOL ControlService(SC_HANDLE handle, DWORD code, SERVICE_STATUS* status) {
    const auto rule = ruleOf(code);
    if (!rule) return succeeded(ERROR_INVALID_SERVICE_CONTROL);
    return withService(handle, rule->access, [&](const Service& service) {
        const auto error = control(service, *rule);
        if (const auto now = findService(service.id); now && status) *status = now->status;
        return error;
    });
}

BOOL QueryServiceStatus(SC_HANDLE handle, SERVICE_STATUS* status) {
    return withService(handle, SERVICE_QUERY_STATUS, [&](const Service& service) {
        *status = service.status;
        return ERROR_SUCCESS;
    });
}

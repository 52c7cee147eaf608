#include "process-checker/ServiceWrap.h"

#include <filesystem>
#include <iterator>
#include <utility>

#include <boost/assert.hpp>

#include "common/Folders.h"
#include "common/ScopedHandle.h"
#include "common/events/EventBus.h"
#include "common/events/SessionChangeEvent.h"
#include "system/AgentPrograms.h"
#include "system/Services.h"
#include "system/SessionProcesses.h"
#include "system/SignCertificate.h"
#include "text/Number.h"
#include "text/Text.h"
#include "wtsapi32.h"

using common::SessionChangeEvent;
using common::serviceutils::CustomControl;

namespace solvane::processchecker {
namespace {

// Windows calls a plain function.
ServiceWrap* instance = nullptr;

const char* nameOf(DWORD control) {
    static constexpr const char* names[] = {"UNKNOWN",
                                            "STOP",
                                            "PAUSE",
                                            "CONTINUE",
                                            "INTERROGATE",
                                            "SHUTDOWN",
                                            "PARAMCHANGE",
                                            "NETBINDADD",
                                            "NETBINDREMOVE",
                                            "NETBINDENABLE",
                                            "NETBINDDISABLE",
                                            "DEVICEEVENT",
                                            "HARDWAREPROFILECHANGE",
                                            "POWEREVENT",
                                            "SESSIONCHANGE",
                                            "PRESHUTDOWN"};
    if (control >= SERVICE_CONTROL_USER) return "CUSTOM";
    return names[control < std::size(names) ? control : 0];
}

constexpr auto ownSession = common::events::LogonSessionChangeEvent::ownSession;

void post(SessionChangeEvent change, DWORD session = ownSession) {
    common::events::EventBus::instance().post(
        std::make_shared<common::events::LogonSessionChangeEvent>(change, session));
}

} // namespace

ServiceWrap::ServiceWrap(std::wstring serviceName, std::unique_ptr<common::ITaskQueue> taskQueue)
    : _serviceName(std::move(serviceName)), _taskQueue(std::move(taskQueue)) {
    _status.dwServiceType = SERVICE_WIN32_OWN_PROCESS;
    _status.dwCurrentState = SERVICE_STOPPED;
    _status.dwControlsAccepted = SERVICE_ACCEPT_STOP | SERVICE_ACCEPT_PAUSE_CONTINUE |
                                 SERVICE_ACCEPT_SHUTDOWN | SERVICE_ACCEPT_PARAMCHANGE |
                                 SERVICE_ACCEPT_SESSIONCHANGE | SERVICE_ACCEPT_PRESHUTDOWN;
    instance = this;
}

ServiceWrap::~ServiceWrap() {
    instance = nullptr;
}

void ServiceWrap::run(Work start, Callback finish) {
    _startCallback = std::move(start);
    _finishCallback = std::move(finish);
    setState(SERVICE_START_PENDING);
    const SERVICE_TABLE_ENTRYW services[] = {{_serviceName.data(), serviceMain}, {nullptr, nullptr}};
    StartServiceCtrlDispatcherW(services);
    // A late control request must not report a stopped service as stopping.
    _taskQueue->finish([] {}, true);
}

void ServiceWrap::serviceMain(DWORD count, LPWSTR* arguments) {
    instance->work(count, arguments);
}

void ServiceWrap::work(DWORD count, LPWSTR* arguments) {
    // The service may have another name, from an earlier version or as another kind of agent.
    if (count > 0) _serviceName = arguments[0];
    for (DWORD i = 0; i < count; ++i) {
        const auto argument = text::toUtf8(arguments[i]);
        _logger.debug("ServiceMain start %u: %s", i, argument.c_str());
        if (argument != "-starterpid" || i + 1 == count) continue;
        // Without a number there is no process to wait for.
        _starterPid = text::toNumber<DWORD>(text::toUtf8(arguments[i + 1])).value_or(0);
        _logger.debug("set _starterPid to %u", _starterPid);
    }

    _statusHandle = RegisterServiceCtrlHandlerExW(_serviceName.c_str(), controlHandler, this);
    if (!_statusHandle) {
        _status.dwWin32ExitCode = GetLastError();
        _logger.error("RegisterServiceCtrlHandler failed. %u", _status.dwWin32ExitCode);
    } else {
        setState(SERVICE_RUNNING);
        BOOST_ASSERT_MSG(_startCallback, "_startCallback not set");
        waitForStarterProcess(_starterPid, _logger);
        const bool isDone = _startCallback && _startCallback();
        if (!isDone && !_isStopMeant) _status.dwWin32ExitCode = ERROR_PROCESS_ABORTED;
    }
    _logger.info("Stopped.");
    setState(SERVICE_STOPPED);
}

DWORD ServiceWrap::controlHandler(DWORD control, DWORD eventType, void* data, void* context) {
    auto* const self = static_cast<ServiceWrap*>(context);
    const auto* const session = control == SERVICE_CONTROL_SESSIONCHANGE
                                    ? static_cast<const WTSSESSION_NOTIFICATION*>(data)
                                    : nullptr;
    self->_taskQueue->push([self, control, eventType, id = session ? session->dwSessionId : ownSession](
                               bool&, std::uint32_t) { self->handleControl(control, eventType, id); });
    return ERROR_SUCCESS;
}

void ServiceWrap::handleControl(DWORD control, DWORD eventType, DWORD session) {
    if (control != SERVICE_CONTROL_INTERROGATE) {
        _logger.info("service control request: %u - %s", control, nameOf(control));
    }
    switch (control) {
        case SERVICE_CONTROL_STOP: {
            std::error_code missing;
            const auto mark = common::util::restartMark(common::util::getModuleDirectory());
            _isStopMeant = !std::filesystem::remove(mark, missing);
            serviceControlStop();
            break;
        }
        case SERVICE_CONTROL_SHUTDOWN:
        case SERVICE_CONTROL_PRESHUTDOWN:
            serviceControlShutdown();
            break;
        case SERVICE_CONTROL_SESSIONCHANGE:
            onSessionChange(eventType, session);
            break;
        case static_cast<DWORD>(CustomControl::SendCtrlAltDel):
        case static_cast<DWORD>(CustomControl::UninstallYourself):
        case static_cast<DWORD>(CustomControl::MsiUninstallYourself):
            common::events::EventBus::instance().post(
                std::make_shared<common::events::IncomingCustomControlMessage>(control));
            break;
    }
    sendStatus();
}

void ServiceWrap::serviceControlStop() {
    setState(SERVICE_STOP_PENDING);
    BOOST_ASSERT_MSG(_finishCallback, "_finishCallback not set");
    if (_finishCallback) _finishCallback();
}

void ServiceWrap::serviceControlShutdown() {
    post(SessionChangeEvent::PrepareToShutdown);
    serviceControlStop();
}

void ServiceWrap::onSessionChange(DWORD eventType, DWORD session) {
    static constexpr struct {
        DWORD type;
        const char* name;
        SessionChangeEvent change;
    } changes[] = {{WTS_SESSION_LOGON, "WTS_SESSION_LOGON", SessionChangeEvent::SignedIn},
                   {WTS_SESSION_LOGOFF, "WTS_SESSION_LOGOFF", SessionChangeEvent::SignedOut},
                   {WTS_SESSION_LOCK, "WTS_SESSION_LOCK", SessionChangeEvent::Locked},
                   {WTS_SESSION_UNLOCK, "WTS_SESSION_UNLOCK", SessionChangeEvent::Unlocked}};
    _logger.info("SERVICE_CONTROL_SESSIONCHANGE: %u", eventType);
    for (const auto& [type, name, change] : changes) {
        if (type != eventType) continue;
        _logger.info("%s", name);
        post(change, session);
    }
}

void ServiceWrap::setState(DWORD state) {
    const bool isPending = state == SERVICE_START_PENDING || state == SERVICE_STOP_PENDING;
    const bool isSame = _status.dwCurrentState == state;
    // A rising checkpoint tells that a pending state makes progress.
    if (!isSame) _status.dwCheckPoint = 0;
    if (isPending) ++_status.dwCheckPoint;
    _status.dwWaitHint = state == SERVICE_START_PENDING ? 25'000 : state == SERVICE_STOP_PENDING ? 10'000 : 0;
    _status.dwCurrentState = state;
    sendStatus();
}

void ServiceWrap::sendStatus() {
    if (_statusHandle) SetServiceStatus(_statusHandle, &_status);
}

void waitForStarterProcess(DWORD processId, common::ILogger& logger) {
    constexpr DWORD longestWait = 50'000;
    if (processId == 0) return;
    const common::ScopedHandle process(OpenProcess(PROCESS_ALL_ACCESS, FALSE, processId));
    if (!process.isValid()) return;
    // The launcher may have gone, and a program of the user's have its number.
    if (!common::util::hasOwnSigner(common::wts::GetProcessImagePath(processId))) return;
    logger.debug("Start waiting for starter process finished");
    if (WaitForSingleObject(process.get(), longestWait) == WAIT_TIMEOUT) {
        TerminateProcess(process.get(), 0);
        logger.debug("Starter process terminated");
    }
    logger.debug("Finish waiting for starter process");
}

} // namespace solvane::processchecker

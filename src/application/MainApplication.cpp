#include "application/MainApplication.h"

#include <utility>

#include "common/events/SessionChangeEvent.h"
#include "deployment/Settings.h"
#include "interprocess/IpcMessage.h"

namespace common {
namespace {

using interprocess::ipcmessages::CustomerUninstallRequest;
using interprocess::ipcmessages::QuitRequest;

constexpr auto processChecker = helper::ApplicationType::ProcessChecker;
// A link that does not tell of its end must not keep the process.
constexpr std::int64_t longestQuitMs = 5000;

} // namespace

MainApplication::MainApplication(Arguments arguments, ITaskScheduler& scheduler, IParams& params,
                                 QtCorePlatform& platform,
                                 std::unique_ptr<IConnectionController> connectionController)
    : Application(std::move(arguments), params),
      _logger("MainApplication"),
      _scheduler(scheduler),
      _taskQueue(scheduler.createTaskQueue("MainApplication")),
      _connectionController(std::move(connectionController)),
      _ipcController(createIpcController(
          scheduler, &platform,
          helper::toString(static_cast<helper::ApplicationType>(params.getInt("ApplicationType", 1))))) {
    _connectionController->setDelegate(this);
    _ipcController->addObserver(this);
    _sessionChanges = events::EventBus::instance().subscribeWithLastEvent(
        events::LogonSessionChangeEvent::Type, [this](const std::shared_ptr<events::BaseEvent>& event) {
            const auto change = static_cast<const events::LogonSessionChangeEvent&>(*event).change;
            if (change == SessionChangeEvent::EndSession) quit();
        });
}

MainApplication::~MainApplication() {
    _sessionChanges.disconnect();
    _taskQueue->finish([](bool&, std::uint32_t) {}, true);
    _ipcController->removeObserver(this);
    _ipcController->stop();
}

bool MainApplication::start() {
    if (!_ipcController->start()) return false;
    _ipcController->connectToService(helper::toString(processChecker), {});
    _connectionController->start(_params.getValue("BaseUrl", deployment::baseUrl));
    return true;
}

void MainApplication::quit() {
    if (std::exchange(_isQuitting, true)) return;
    _logger.info("Quit requested");
    _connectionController->stop();
    _taskQueue->push([this](bool&, std::uint32_t) { _scheduler.stop(); }, longestQuitMs);
}

void MainApplication::uninstall() {
    _logger.info("Uninstall requested");
    _needsUninstall = true;
    _needsCleanup = true;
    _ipcController->sendSync(processChecker, persistence::json_serialize(QuitRequest{true, true}));
    quit();
}

void MainApplication::onConnected(const std::string&, std::uint16_t, const std::wstring&,
                                  const std::wstring&) {
    _logger.info("Connected to the backend");
    _connectionController->resetBackoff();
}

void MainApplication::onDisconnected(bool willReconnect, bool) {
    _logger.info(willReconnect ? "The backend is gone, it will be tried again"
                               : "Disconnected from the backend");
    if (_isQuitting) _scheduler.stop();
}

void MainApplication::onMessage(const Bytes& message) {
    _logger.info("Message from the backend: %zu bytes", message.size());
}

void MainApplication::onProxyAuthenticationRequired(const std::string& proxy) {
    _logger.warning("The proxy %s wants a password, and there is nobody to ask", proxy.c_str());
}

void MainApplication::onIpcClientMessageReceived(const helper::ApplicationType& from,
                                                 const std::string& json) {
    if (from != processChecker) return;
    const auto message = persistence::json_deserialize(json);
    if (!message) return;
    interprocess::ipcmessages::dispatch<QuitRequest>(&*message, [this](const QuitRequest&) { quit(); });
    interprocess::ipcmessages::dispatch<CustomerUninstallRequest>(
        &*message, [this](const CustomerUninstallRequest&) { uninstall(); });
}

} // namespace common

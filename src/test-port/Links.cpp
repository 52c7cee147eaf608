#include "test-port/Links.h"

#include <csignal>
#include <map>
#include <utility>

#include "common/events/EventBus.h"
#include "common/events/SessionChangeEvent.h"
#include "test-port/MediaLibrary.h"
#include "test-port/TestPort.h"

namespace testport {

using namespace interprocess::ipcmessages;
using Client = interprocess::IIpcControllerClient;
using helper::ApplicationType;

namespace {

void changeSession(const ScreenLockEvent& event) {
    using Change = common::SessionChangeEvent;
    static const std::map<SessionChange, Change> changes{{SessionChange::ScreenLock, Change::Locked},
                                                         {SessionChange::ScreenUnlock, Change::Unlocked},
                                                         {SessionChange::SignOut, Change::SignedOut},
                                                         {SessionChange::SignIn, Change::SignedIn},
                                                         {SessionChange::EndSession, Change::EndSession}};
    const auto change = changes.find(event.lockEvent);
    if (change == changes.end()) return;
    common::events::EventBus::instance().post(
        std::make_shared<common::events::LogonSessionChangeEvent>(change->second));
}

} // namespace

Links::Links(std::unique_ptr<interprocess::IIpcController> links, common::ITaskScheduler& scheduler,
             const std::string& name)
    : _links(std::move(links)),
      _queue(scheduler.createTaskQueue("TestPort")),
      _own(helper::toApplicationType(name)) {
    _links->addObserver(this);
    addHandlers();
    TestPort::instance().setSender([this](const IpcMessage& message) {
        _queue->push([this, json = persistence::json_serialize(message)](bool&, std::uint32_t) {
            // A message that waits in the links would keep them at work.
            _isTestHere ? void(_links->send(ApplicationType::ComponentTest, json)) : _untold.push_back(json);
        });
    });
}

Links::~Links() {
    TestPort::instance().setSender({});
    _queue->finish([](bool&, std::uint32_t) {}, true);
    _links->removeObserver(this);
}

// What was said at the end still goes out.
bool Links::stop() {
    TestPort::instance().setSender({});
    _queue->runNow([this] { return _queue->hasTasks(); }, true);
    return _links->stop();
}

void Links::addHandlers() {
    auto& port = TestPort::instance();
    port.on<ScreenLockEvent>(changeSession);
    port.on<ScreenShare>([this](const ScreenShare& share) { handIn(ApplicationType::AttendedUi, share); });
    port.on<DiagCommand>([this](const DiagCommand& command) { obey(command); });
}

void Links::obey(const DiagCommand& command) {
    // The service gives these orders, and takes none.
    if (_own != ApplicationType::Attended) return handIn(ApplicationType::Attended, command);
    if (std::holds_alternative<SimulateCrash>(command.command)) std::raise(SIGSEGV);
    if (std::holds_alternative<SimulateMediaSessionError>(command.command)) cutMediaSession();
}

void Links::handIn(Kind from, const IpcMessage& message) {
    notify(&Client::onIpcClientMessageReceived, from, persistence::json_serialize(message));
}

void Links::onIpcListening(const std::string& ownName) {
    notify(&Client::onIpcListening, ownName);
}

void Links::onIpcClientConnected(const std::string& name) {
    const auto kind = helper::toApplicationType(name);
    if (kind == ApplicationType::ComponentTest) {
        _isTestHere = true;
        for (const auto& json : std::exchange(_untold, {})) _links->send(kind, json);
        return;
    }
    notify(&Client::onIpcClientConnected, name);
    if (_own != ApplicationType::Attended) return;
    _linked.insert(name);
    const auto isLinked = [this](Kind other) { return _linked.count(helper::toString(other)) > 0; };
    if (isLinked(ApplicationType::AttendedUi) && isLinked(ApplicationType::ProcessChecker))
        TestPort::instance().tell(AttendedComponentsConnected{});
}

void Links::onIpcClientDisconnected(const std::string& name) {
    if (helper::toApplicationType(name) == ApplicationType::ComponentTest) {
        _isTestHere = false;
        return;
    }
    _linked.erase(name);
    notify(&Client::onIpcClientDisconnected, name);
}

void Links::onIpcClientMessageReceived(const Kind& from, const std::string& json) {
    if (from == ApplicationType::ComponentTest) return TestPort::instance().onMessage(json);
    notify(&Client::onIpcClientMessageReceived, from, json);
}

void Links::onIpcClientSyncMessageReceived(const Kind& from, const std::string& json) {
    if (from == ApplicationType::ComponentTest) return TestPort::instance().onMessage(json);
    notify(&Client::onIpcClientSyncMessageReceived, from, json);
}

} // namespace testport

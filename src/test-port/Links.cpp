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
                                                         {SessionChange::SignIn, Change::SignedIn}};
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
    TestPort::instance().addSender(
        this, [this](const IpcMessage& message) { _queue->push([this, message] { say(message); }); });
}

Links::~Links() {
    TestPort::instance().removeSender(this);
    _queue->finish([] {}, true);
    _links->removeObserver(this);
}

// Sends what is still waiting for the component test first.
bool Links::stop() {
    TestPort::instance().removeSender(this);
    _queue->runNow([this] { return _queue->hasTasks(); }, true);
    return _links->stop();
}

// Keeps the messages until the component test is there. In the links, they would hold up its end.
void Links::say(const IpcMessage& message) {
    const auto json = persistence::json_serialize(message);
    _isTestHere ? void(_links->send(ApplicationType::ComponentTest, json)) : _untold.push_back(json);
}

void Links::obey(const std::string& json) {
    const auto message = persistence::json_deserialize(json);
    if (!message) return;
    if (const auto* const event = std::get_if<ScreenLockEvent>(&*message)) return changeSession(*event);
    if (const auto* const command = std::get_if<DiagCommand>(&*message)) return simulate(*command);
    if (std::holds_alternative<ScreenShare>(*message)) return handIn(ApplicationType::AttendedUi, *message);
    TestPort::instance().onMessage(*message);
}

void Links::simulate(const DiagCommand& command) {
    // Other processes get these commands from the main process.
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
    _linked.insert(name);
    const auto ui = helper::uiOf(_own);
    if (ui == ApplicationType::None || !isLinkedTo(ui) || !isLinkedTo(ApplicationType::ProcessChecker))
        return;
    if (_own == ApplicationType::Attended) return say(AttendedComponentsConnected{});
    say(UnattendedComponentsConnected{});
}

void Links::onIpcLinkLost(const std::string& name) {
    if (helper::toApplicationType(name) != ApplicationType::ComponentTest)
        notify(&Client::onIpcLinkLost, name);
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
    if (from == ApplicationType::ComponentTest) return obey(json);
    notify(&Client::onIpcClientMessageReceived, from, json);
    // The agent's answers to what the component test has done in the tray.
    const auto message = persistence::json_deserialize(json);
    if (message && (std::holds_alternative<AutologonCredentialsStored>(*message) ||
                    std::holds_alternative<AutologonCredentialsRevoked>(*message)))
        say(*message);
}

void Links::onIpcClientSyncMessageReceived(const Kind& from, const std::string& json) {
    if (from == ApplicationType::ComponentTest) return obey(json);
    notify(&Client::onIpcClientSyncMessageReceived, from, json);
}

} // namespace testport

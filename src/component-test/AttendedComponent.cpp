#include "component-test/AttendedComponent.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <sstream>

#include "common/Folders.h"
#include "common/logging/TelemetryTags.h"
#include "component-test/ComponentTestHelper.h"
#include "text/Base64.h"
#include "text/Text.h"

namespace componenttest {

using namespace interprocess::ipcmessages;
namespace tags = common::metrics::tags;

namespace {

constexpr const char* changeNames[] = {"None",    "ScreenLock", "ScreenUnlock",
                                       "SignOut", "SignIn",     "EndSession"};
constexpr const char* shareNames[] = {
    "None",          "TechnicianStarted", "TechnicianEnded", "CustomerStarted",
    "CustomerEnded", "CustomerPaused",    "CustomerResumed"};
constexpr const char* permissionNames[] = {"Pending", "Granted", "Denied"};

template <std::size_t size, typename Value>
const char* nameOf(const char* const (&names)[size], Value value) {
    const auto index = static_cast<std::size_t>(value);
    return index < size ? names[index] : "Unknown";
}

const rapidjson::Value& memberOf(const rapidjson::Value& value, const char* name) {
    static const rapidjson::Value none(rapidjson::kObjectType);
    if (!value.IsObject()) return none;
    const auto found = value.FindMember(name);
    return found == value.MemberEnd() ? none : found->value;
}

// Returns an empty text when there is no such member.
std::string textOf(const rapidjson::Value& value, const char* name) {
    const auto& text = memberOf(value, name);
    return text.IsString() ? text.GetString() : "";
}

} // namespace

AttendedComponent::AttendedComponent(interprocess::IIpcController& ipcController, OnMainThread onMainThread,
                                     Record record, ReadJournal readJournal)
    : _ipcController(ipcController),
      _onMainThread(std::move(onMainThread)),
      _record(std::move(record)),
      _readJournal(std::move(readJournal)) {
    _ipcController.addObserver(this);
}

AttendedComponent::~AttendedComponent() {
    _ipcController.removeObserver(this);
}

// -- Actions

void AttendedComponent::send(Kind to, const IpcMessage& message, bool isSync) {
    const auto json = persistence::json_serialize(message);
    _onMainThread([&] { isSync ? _ipcController.sendSync(to, json) : _ipcController.send(to, json); });
}

void AttendedComponent::sendAsServer(const Bytes& message, bool isSync) {
    send(Kind::Attended, MockConnectionMessage{message}, isSync);
}

void AttendedComponent::sendAsPage(const Bytes& message) {
    send(Kind::Attended, MockDataChannelMessage{common::util::base64Encode(message.data(), message.size())});
}

bool AttendedComponent::start() {
    _logger.debug("Starting Attended component..");
    connect();
    const auto folder = text::toWide(common::util::getModuleDirectory().generic_string());
    return ComponentTestHelper::startProcess(helper::GetExecutableName(Kind::Attended), {}, folder, false) !=
           0;
}

void AttendedComponent::connect() {
    _onMainThread([this] {
        for (const auto kind : {Kind::Attended, Kind::AttendedUi, Kind::ProcessChecker})
            _ipcController.connectToService(helper::toString(kind));
    });
}

void AttendedComponent::putInPickedUpState() {
    _logger.debug("Attempting to put Attended in picked up state...");
    sendAsServer(createPickedUp(), false);
}

// The client types only the first character of each message.
void AttendedComponent::injectRcEvents(const char* text) {
    _logger.info("Injecting %s RC events into Attended.", text);
    for (; *text; ++text) sendAsPage(createTextInputMessage(text));
}

void AttendedComponent::requestFileBrowserPermission() {
    {
        const std::lock_guard lock(_mutex);
        _state.permissions.clear();
    }
    sendAsServer(createFileBrowserPermissionRequest(), true);
}

void AttendedComponent::enableClipboardSync() {
    sendAsServer(createClipboardSyncToggled(), true);
}

void AttendedComponent::setClipboardText(const std::string& text) {
    sendAsServer(createSetClipboardText(text), true);
}

void AttendedComponent::sendSystemInfoPolling(bool start) {
    sendAsServer(createSystemInfoPollingCommand(start), true);
}

void AttendedComponent::simulateIceConnectionFailure() {
    resetState(true);
    send(Kind::Attended, DiagCommand{SimulateMediaSessionError{}});
}

void AttendedComponent::sendSessionChangeEvent(const SessionChange& event, const Kind& target) {
    _logger.debug("Sending %s event to %s.", nameOf(changeNames, event), helper::toString(target));
    if (event == SessionChange::SignOut) resetState(true);
    send(target, ScreenLockEvent{event});
}

void AttendedComponent::sendElevationRequest() {
    resetState(false);
    sendAsServer(createServiceModeRequest(), true);
}

void AttendedComponent::sendCtrlAltDel() {
    _logger.debug("Sending Ctrl Alt Del request to Attended.");
    _earlierCtrlAltDels = countCtrlAltDels();
    sendAsPage(createCtrlAltDelMessage());
}

void AttendedComponent::sendRebootCommand() {
    resetState(false);
    _logger.debug("Sending reboot command to Attended.");
    sendAsServer(createRebootRequest(), true);
}

void AttendedComponent::endSessionAsAgent() {
    _logger.debug("End session as agent.");
    sendAsServer(createEnded(), true);
    resetState(false);
    const std::lock_guard lock(_mutex);
    _state.attendedGracefullyQuit = true;
}

void AttendedComponent::endSessionAsCustomer() {
    _logger.debug("End session as customer.");
    send(Kind::AttendedUi, EndSessionRequest{});
    resetState(false);
    const std::lock_guard lock(_mutex);
    _state.attendedGracefullyQuit = true;
}

void AttendedComponent::changeScreenShareState(const ScreenShareState& state) {
    _logger.debug("Change screen share state: %s by customer", nameOf(shareNames, state));
    send(Kind::Attended, ScreenShare{state});
}

void AttendedComponent::simulateCrash(const Kind& target) {
    _logger.debug("Sending crash simulation to %s process.", helper::toString(target));
    {
        const std::lock_guard lock(_mutex);
        _state.checkpoints.clear();
    }
    send(target, DiagCommand{SimulateCrash{}});
}

void AttendedComponent::crashProcesses() {
    const bool wasElevated = hasCheckpoint(tags::healthServiceStartingAsAdmin);
    _logger.debug("Crash processes.");
    resetState(false);
    if (wasElevated) simulateCrash(Kind::ProcessChecker);
    simulateCrash(Kind::Attended);
    simulateCrash(Kind::AttendedUi);
}

void AttendedComponent::changeMockUiAnswer(std::int32_t component, bool answer) {
    send(Kind::AttendedUi, ChangeMockUiAnswer{component, answer});
}

void AttendedComponent::resetState(bool keepProcessCheckerConnected) {
    _logger.info("Reset state requested.");
    const std::lock_guard lock(_mutex);
    State state;
    state.attendedConnected = _state.attendedConnected;
    state.uiConnected = _state.uiConnected;
    state.processCheckerConnected = keepProcessCheckerConnected && _state.processCheckerConnected;
    _state = std::move(state);
}

void AttendedComponent::resetIpcState() {
    _logger.info("Reset IPC state requested.");
    _onMainThread([this] {
        _ipcController.disconnectApplication(Kind::Attended, true);
        _ipcController.disconnectApplication(Kind::AttendedUi, true);
    });
    // The processes don't connect by themselves after this.
    connect();
}

void AttendedComponent::logState() {
    const std::lock_guard lock(_mutex);
    _logger.debug("%s", _state.toString().c_str());
}

// -- Events

void AttendedComponent::setConnected(const std::string& name, bool isConnected) {
    const std::lock_guard lock(_mutex);
    const auto kind = helper::toApplicationType(name);
    if (kind == Kind::AttendedUi) _state.uiConnected = isConnected;
    if (kind == Kind::ProcessChecker) _state.processCheckerConnected = isConnected;
    if (kind != Kind::Attended) return;
    _state.attendedConnected = isConnected;
    if (!isConnected) return;
    // This is a new process, so the reports of the former one don't count.
    _state.checkpoints.clear();
    _state.restartMessagesArrived = _state.inPickedUpState = _state.componentsConnected = false;
}

void AttendedComponent::onIpcClientConnected(const std::string& name) {
    setConnected(name, true);
}

void AttendedComponent::onIpcClientDisconnected(const std::string& name) {
    setConnected(name, false);
}

void AttendedComponent::onIpcClientMessageReceived(const Kind&, const std::string& json) {
    const auto message = persistence::json_deserialize(json);
    if (!message) return;
    const auto note = [this](bool State::*member) {
        const std::lock_guard lock(_mutex);
        _state.*member = true;
    };
    if (const auto* const reached = std::get_if<CheckPointReached>(&*message)) {
        _logger.debug("Checkpoint: %s", reached->checkPoint.c_str());
        const std::lock_guard lock(_mutex);
        _state.checkpoints.insert(reached->checkPoint);
    } else if (const auto* const stream = std::get_if<MockLocalStreamStatus>(&*message)) {
        const std::lock_guard lock(_mutex);
        _state.screenSharingPauseReceivedToMedia = stream->status == 0;
        _state.screenSharingResumeReceivedToMedia = stream->status != 0;
    } else if (std::holds_alternative<AttendedComponentsConnected>(*message)) {
        note(&State::componentsConnected);
    } else if (std::holds_alternative<PickedUpReceived>(*message)) {
        note(&State::inPickedUpState);
        _record();
    } else if (std::holds_alternative<RecordingStarted>(*message)) {
        note(&State::recordingStarted);
    } else if (std::holds_alternative<RCEventApplied>(*message)) {
        const std::lock_guard lock(_mutex);
        ++_state.appliedRcEventCount;
    }
}

void AttendedComponent::onClientMessage(const rapidjson::Value& message) {
    const auto type = textOf(message, "payload_type");
    const auto& payload = memberOf(message, "payload");
    const std::lock_guard lock(_mutex);
    if (type == "Heartbeat") ++_state.heartbeatCount;
    if (type == "CustomerSessionEventPayload") takeSessionEvent(payload);
    if (type == "CustomerStatusPayload") takeStatus(payload);
    if (type != "FileBrowserResponsePayload" || textOf(payload, "response_type") != "FileBrowserPermission")
        return;
    const auto answer = textOf(memberOf(payload, "response"), "state");
    _state.permissions.push_back(answer == "Granted"    ? FileBrowserPermissionState::Granted
                                 : answer == "Declined" ? FileBrowserPermissionState::Denied
                                                        : FileBrowserPermissionState::Pending);
}

void AttendedComponent::takeSessionEvent(const rapidjson::Value& payload) {
    const auto type = textOf(payload, "event_type");
    if (type == "CustomerRebooting") _state.restartMessagesArrived = true;
    if (type == "CustomerEndedSession") _state.endReceived = true;
    if (type != "CustomerScreenShareCommand") return;
    const bool isPaused = textOf(memberOf(payload, "event"), "command_type") == "PauseScreenShare";
    _state.screenSharingPauseReceivedToBackend = isPaused;
    _state.screenSharingResumeReceivedToBackend = !isPaused;
}

void AttendedComponent::takeStatus(const rapidjson::Value& payload) {
    // The servers count these from 0, and the tests from 1.
    static const std::map<std::string, SessionChange> changes{{"Locked", SessionChange::ScreenLock},
                                                              {"Unlocked", SessionChange::ScreenUnlock},
                                                              {"SignedOut", SessionChange::SignOut},
                                                              {"SignedIn", SessionChange::SignIn}};
    const auto type = textOf(payload, "status_type");
    const auto& status = memberOf(payload, "status");
    if (type == "SystemInformation") ++_state.systemInfoCount;
    if (type == "ResetMediaConnection") _state.resetMediaConnectionRequested = true;
    if (type == "ClipboardChanged") _state.latestClipboardText = textOf(status, "text");
    if (type == "ForcedSessionTakeover") _state.forceEndReceived = true;
    if (type != "LoginScreenEvent") return;
    const auto change = changes.find(textOf(status, "event"));
    if (change != changes.end()) _state.sessionChangeEvents.push_back(change->second);
}

// -- Queries

bool AttendedComponent::hasCheckpoint(const char* name) const {
    const std::lock_guard lock(_mutex);
    return _state.checkpoints.count(name) > 0;
}

bool AttendedComponent::serviceStarted() const {
    return hasCheckpoint(tags::healthServiceStarting);
}
bool AttendedComponent::uiStarted() const {
    return hasCheckpoint(tags::healthUiConnected);
}
bool AttendedComponent::sessionAccepted() const {
    return hasCheckpoint(tags::healthSessionConnectAccepted);
}
bool AttendedComponent::pongReceived() const {
    const bool isReceived = hasCheckpoint(tags::healthDataChannelPong);
    _logger.trace("pongReceived:%d", isReceived);
    return isReceived;
}
bool AttendedComponent::isElevated() const {
    const bool isTold = hasCheckpoint(tags::healthServiceStartingAsAdmin);
    _logger.info("isElevated: %d", isTold);
    return isTold;
}
bool AttendedComponent::isIpcDisconnected() const {
    const std::lock_guard lock(_mutex);
    _logger.trace("isIpcDisconnected attendedConnected:%d uiConnected:%d", _state.attendedConnected,
                  _state.uiConnected);
    return !_state.attendedConnected && !_state.uiConnected;
}
bool AttendedComponent::isIpcConnected() const {
    const std::lock_guard lock(_mutex);
    return _state.attendedConnected && _state.uiConnected && _state.componentsConnected;
}
bool AttendedComponent::isAttendedIpcConnected() const {
    return read(&State::attendedConnected);
}
bool AttendedComponent::isInPickedUpState() const {
    return read(&State::inPickedUpState);
}
bool AttendedComponent::wasRcEventsApplied() const {
    return read(&State::appliedRcEventCount) > 0;
}
bool AttendedComponent::wasCtrlAltDelApplied() const {
    const bool isApplied = countCtrlAltDels() > _earlierCtrlAltDels;
    const std::lock_guard lock(_mutex);
    return _state.ctrlAltDelApplied = isApplied;
}

std::size_t AttendedComponent::countCtrlAltDels() const {
    const auto journal = _readJournal();
    std::size_t count = 0;
    for (auto at = journal.find("Ctrl+Alt+Del"); at != std::string::npos;
         at = journal.find("Ctrl+Alt+Del", at + 1))
        ++count;
    return count;
}
bool AttendedComponent::checkSystemInfoArrived() const {
    return read(&State::systemInfoCount) > 0;
}
bool AttendedComponent::checkResetMediaArrived() const {
    return read(&State::resetMediaConnectionRequested);
}
bool AttendedComponent::checkRestartMessageReceived() const {
    return read(&State::restartMessagesArrived);
}
bool AttendedComponent::didRecordingStarted() const {
    return read(&State::recordingStarted);
}
bool AttendedComponent::checkFileBrowserPermission(bool granted) const {
    const auto permissions = read(&State::permissions);
    const auto wanted = granted ? FileBrowserPermissionState::Granted : FileBrowserPermissionState::Denied;
    return std::find(permissions.begin(), permissions.end(), wanted) != permissions.end();
}
bool AttendedComponent::sessionChangeEventReceived(const SessionChange& event) const {
    const auto events = read(&State::sessionChangeEvents);
    return std::find(events.begin(), events.end(), event) != events.end();
}
bool AttendedComponent::checkScreenSharingPauseReceivedToBackend() const {
    return read(&State::screenSharingPauseReceivedToBackend);
}
bool AttendedComponent::checkScreenSharingResumeReceivedToBackend() const {
    return read(&State::screenSharingResumeReceivedToBackend);
}
bool AttendedComponent::checkScreenSharingPauseReceivedToMedia() const {
    return read(&State::screenSharingPauseReceivedToMedia);
}
bool AttendedComponent::checkScreenSharingResumeReceivedToMedia() const {
    return read(&State::screenSharingResumeReceivedToMedia);
}
bool AttendedComponent::attendedGracefullyQuit() const {
    return read(&State::attendedGracefullyQuit);
}

// The windows answer with the text, the number of lines with it, and the number of different lines.
bool AttendedComponent::checkChatLines(const std::string& text, int count) {
    const auto number = std::to_string(count);
    if (hasCheckpoint((text + ' ' + number + ' ' + number).c_str())) return true;
    send(Kind::AttendedUi, CheckPointReached{text});
    return false;
}

std::string AttendedComponent::State::toString() const {
    std::ostringstream out;
    out << "\nCheckpoints reached: ";
    for (const auto& checkpoint : checkpoints) out << checkpoint << ", ";
    out << ".\nPermissions received: ";
    for (const auto permission : permissions) out << nameOf(permissionNames, permission) << ", ";
    out << ".\nSession change events received: ";
    for (const auto event : sessionChangeEvents) out << nameOf(changeNames, event) << ", ";
    out << ".\nLatest ClipBoard text: " << latestClipboardText << "\nHeartBeat count: " << heartbeatCount
        << "\nSystem infos arrived: " << systemInfoCount << "\nApplied RC events: " << appliedRcEventCount
        << "\nWas CtrlAltDel applied: " << ctrlAltDelApplied
        << "\nWas Recording started: " << recordingStarted << "\nWas end received: " << endReceived
        << "\nWas force end received: " << forceEndReceived
        << "\nWas reset media connection requested: " << resetMediaConnectionRequested
        << "\nDid restart messages arrive: " << restartMessagesArrived
        << "\nWas in PickedUp state: " << inPickedUpState << "\nWas PC connected: " << processCheckerConnected
        << "\nWas Service connected: " << attendedConnected << "\nWas UI connected: " << uiConnected
        << "\nWere components connected to each other: " << componentsConnected
        << "\nDid Attended gracefully quit: " << attendedGracefullyQuit;
    return out.str();
}

} // namespace componenttest

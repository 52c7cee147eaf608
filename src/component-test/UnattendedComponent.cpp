/*
 * Sends commands to the agent's main and UI processes over IPC and turns what comes back into
 * state that a test can query. Sending goes through _onMainThread, while reports arrive from two
 * sides: IPC callbacks from the processes, and onServersEvent() with what the servers saw. The
 * callbacks and the queries share the fields under _mutex and a set of atomic flags. Some flags
 * keep their value until a reset or an opposite report, so a test has to clear them before the
 * step it wants to observe.
 */
#include "component-test/UnattendedComponent.h"

#include <filesystem>
#include <utility>

#include "agent/BackendMessages.h"
#include "common/Folders.h"
#include "common/logging/Masking.h"
#include "component-test/ComponentTestHelper.h"
#include "system/SessionProcesses.h"
#include "text/Text.h"

namespace fs = std::filesystem;

namespace componenttest {

using namespace interprocess::ipcmessages;
using namespace solvane::unattended;

namespace {

constexpr auto signOfLife = std::chrono::seconds(1);

constexpr auto updateMark = "updateTest.txt";

// A missing or non-text member reads as empty, so an incomplete event matches none of the names
// below. The value must be an object, which Servers::listen() checks first.
std::string textOf(const rapidjson::Value& value, const char* name) {
    const auto found = value.FindMember(name);
    return found != value.MemberEnd() && found->value.IsString() ? found->value.GetString() : "";
}

bool startsWith(const std::string& text, const std::string& beginning) {
    return text.compare(0, beginning.size(), beginning) == 0;
}

vdkcommands::UpdateYourself updateTo(const std::string& version, const std::string& servers) {
    vdkcommands::UpdateYourself command;
    command.DownloadUrl = "http://" + servers + "/downloadUpdate?" + version;
    command.NewVersion = version;
    return command;
}

template <typename Record>
MockUnattendedConnectionMessage asServerMessage(const Record& command) {
    const auto json = vdkcommands::toJson(command);
    return {{json.begin(), json.end()}};
}

} // namespace

UnattendedComponent::UnattendedComponent(Kind type, interprocess::IIpcController& ipcController,
                                         OnMainThread onMainThread, const Servers& servers)
    : _logger(std::string(helper::toString(type)) + "Component"),
      _ipcController(ipcController),
      _type(type),
      _ui(helper::uiOf(type)),
      _onMainThread(std::move(onMainThread)),
      _servers(servers) {
    // Comes after all members are set, because callbacks may arrive on other threads from here on.
    // The destructor undoes it, so the controller must outlive this object.
    _ipcController.addObserver(this);
}

UnattendedComponent::~UnattendedComponent() {
    _ipcController.removeObserver(this);
}

// -- Actions

void UnattendedComponent::start() {
    connect();
    const auto folder = text::toWide(common::util::getModuleDirectory().generic_string());
    if (ComponentTestHelper::startProcess(helper::GetExecutableName(_type), {}, folder, true) == 0)
        _logger.error("Could not start %s component.", helper::toString(_type));
}

void UnattendedComponent::connect() {
    _onMainThread([this] {
        for (const auto kind : {_type, _ui}) _ipcController.connectToService(helper::toString(kind));
    });
}

bool UnattendedComponent::sendIpcMessage(const Kind& to, bool sync, const IpcMessage& message) {
    const auto json = persistence::json_serialize(message);
    bool isSent = false;
    // The references to locals hold because _onMainThread waits for the end of the function.
    _onMainThread([&] { isSent = sync ? _ipcController.sendSync(to, json) : _ipcController.send(to, json); });
    if (!isSent)
        _logger.warning("Failed to send the following IPC message: %s", common::maskJson(json).c_str());
    return isSent;
}

template <typename Record>
bool UnattendedComponent::sendAsServer(const Record& command, bool isSync) {
    return sendIpcMessage(_type, isSync, asServerMessage(command));
}

bool UnattendedComponent::sendUninstallYourself() {
    _logger.trace("sendUninstallYourself");
    const vdkcommands::MessageType command{"UninstallYourself"};
    _logger.info("Sending uninstallYourself: %s", vdkcommands::toJson(command).c_str());
    return sendAsServer(command, true);
}

bool UnattendedComponent::sendUpdateYourself(const std::string& version) {
    return sendAsServer(updateTo(version, _servers.address()), false);
}

bool UnattendedComponent::sendReconnectCommand(const std::string& url) {
    {
        // Forgets the old URL first, so that isConnectedTo() can't be satisfied by the one
        // remembered so far. The lock ends before the send, since the callback that stores the new
        // URL needs the same mutex.
        const std::lock_guard lock(_mutex);
        _connectionUrl.clear();
    }
    vdkcommands::Reconnect command;
    command.Url = url;
    return sendAsServer(command, true);
}

bool UnattendedComponent::sendStartSession(bool forced) {
    _logger.debug("Sending Attended %s start session request.", forced ? "Forced" : "Normal");
    vdkcommands::DownloadApplet command;
    command.GetParamsUrl = "https://" + _servers.address() + "/downloadApplet";
    command.Forced = forced ? "1" : "0";
    return sendAsServer(command, false);
}

bool UnattendedComponent::storeCredentials() {
    return sendIpcMessage(_ui, false, SimulateCredentialsStored{L"random", L"lumbrick"});
}

bool UnattendedComponent::revokeCredentials() {
    return sendIpcMessage(_ui, false, SimulateRevokeCredentials{});
}

bool UnattendedComponent::sendUninstallAsCustomer() {
    return sendIpcMessage(_ui, true, SimulateUserUninstall{});
}

bool UnattendedComponent::joinSession(const std::string& pinCode) {
    _logger.debug("Sending request to join session with %s pin.", "***");
    return sendIpcMessage(_ui, true, SimulateSessionJoinWithPinCode{pinCode});
}

void UnattendedComponent::setBackendOnline(bool isOnline) {
    // Changed before the command goes out, so heartbeats that arrive while the servers fall silent
    // are already ignored. If tell() throws, the flag keeps its new value.
    _isBackendOnline = isOnline;
    _servers.tell(isOnline ? "back" : "silent");
}

void UnattendedComponent::resetState(bool now) {
    // Credentials, update requests, errors and the report count keep their values.
    connectionRequested = updateSent = false;
    resetIpcState(now);
}

void UnattendedComponent::resetIpcState(bool now) {
    {
        // Emptied here without waiting for the disconnect callbacks, so isConnected() is false at
        // once. The lock must end before _onMainThread, which waits: a callback on the main thread
        // that needs the mutex would otherwise block for good.
        const std::lock_guard lock(_mutex);
        _connectedApplications.clear();
    }
    _componentsConnected = false;
    _onMainThread([this, now] {
        for (const auto kind : {_type, _ui}) _ipcController.disconnectApplication(kind, now);
    });
    // The processes don't connect by themselves after this.
    connect();
}

// -- Events

void UnattendedComponent::onIpcClientConnected(const std::string& name) {
    const auto kind = helper::toApplicationType(name);
    if (kind != _type && kind != _ui) return;
    const auto process = common::wts::FindProcessByName(helper::GetApplicationName(kind));
    const std::lock_guard lock(_mutex);
    _connectedApplications[kind] = process;
}

void UnattendedComponent::onIpcClientDisconnected(const std::string& name) {
    const std::lock_guard lock(_mutex);
    _connectedApplications.erase(helper::toApplicationType(name));
}

void UnattendedComponent::onIpcClientMessageReceived(const Kind& from, const std::string& json) {
    const auto message = persistence::json_deserialize(json);
    if (!message) return;
    const auto* const request = std::get_if<MockConnectionRequest>(&*message);
    // Comes before the check of the sender: what counts here is the application that the request
    // names. The URL is stored before the flag, so a test that sees connectionRequested finds the
    // URL in place.
    if (request && request->appType == _type) {
        _logger.debug("The agent connects to %s", request->url.c_str());
        const std::lock_guard lock(_mutex);
        _connectionUrl = request->url;
        connectionRequested = true;
    }
    if (from != _type && from != _ui) return;
    // Stays set when a process goes away; only resetIpcState() clears it.
    if (std::holds_alternative<UnattendedComponentsConnected>(*message)) _componentsConnected = true;
    if (std::holds_alternative<AutologonCredentialsStored>(*message)) _credentialsArrived = true;
    if (std::holds_alternative<AutologonCredentialsRevoked>(*message)) _credentialsArrived = false;
}

void UnattendedComponent::onServersEvent(const rapidjson::Value& event) {
    const auto name = textOf(event, "event");
    // Messages from before the outage don't count.
    if (name == "heartbeat" && _isBackendOnline) {
        const std::lock_guard lock(_mutex);
        _lastHeartbeat = Clock::now();
    }
    if (name == "package") updateSent = true;
    if (name != "arrival") return;
    const auto what = textOf(event, "name");
    if (what == "DeviceUpdate") ++_backendReportCount;
    if (what == "UnattendedError") _unattendedErrorOccurred = true;
    // Only the beginning is compared, so whatever follows the path, such as a query, doesn't
    // matter.
    if (startsWith(what, "/Unattended/api/v1/GetUnattendedUpdateParam")) _updateRequested = true;
}

// -- Queries

bool UnattendedComponent::isConnected(Kind kind) const {
    const auto process = common::wts::FindProcessByName(helper::GetApplicationName(kind));
    const std::lock_guard lock(_mutex);
    const auto found = _connectedApplications.find(kind);
    // Three things must agree: a connection is recorded, the process runs now, and both have the
    // same id. If process 100 connected and 200 has replaced it, 100 != 200 gives false even
    // before the disconnect is reported.
    return found != _connectedApplications.end() && process != common::wts::noProcess &&
           found->second == process;
}

void UnattendedComponent::logConnections() const {
    _logger.trace("Main component status: %d, UI component status: %d.", isConnected(_type),
                  isConnected(_ui));
}

bool UnattendedComponent::isIpcConnected() const {
    logConnections();
    return isConnected(_type) && isConnected(_ui) && _componentsConnected;
}

bool UnattendedComponent::isIpcDisconnected() const {
    logConnections();
    // Not the opposite of isIpcConnected(): while just one of the two processes is connected, both
    // functions return false.
    return !isConnected(_type) && !isConnected(_ui);
}

bool UnattendedComponent::isComponentAlive() const {
    const std::lock_guard lock(_mutex);
    // The default time point means that no heartbeat has come yet. A heartbeat 0.4 seconds ago
    // counts as alive, one exactly a second ago no longer does.
    return _lastHeartbeat != Clock::time_point() && Clock::now() - _lastHeartbeat < signOfLife;
}

bool UnattendedComponent::isConnectedTo(const std::string& url) const {
    const std::lock_guard lock(_mutex);
    return _connectionUrl == url;
}

bool UnattendedComponent::hasUpdateMark() const {
    return fs::exists(updateMark);
}

bool UnattendedComponent::wasUpdateExecuted() const {
    // Asking uses up the mark: once it is removed, the next call returns false until another
    // update leaves one. Failures to clean up are logged and don't change the result.
    if (!hasUpdateMark()) return false;
    std::error_code error;
    fs::remove(updateMark, error);
    if (error) _logger.warning("Could not remove updateTest.txt, error code: %s.", error.message().c_str());
    fs::remove_all(common::util::getModuleDirectory() / "downloads", error);
    if (error) _logger.warning("Remove all on download folder failed: %s.", error.message().c_str());
    return true;
}

IpcMessage UnattendedComponent::updateMessage() const {
    return asServerMessage(updateTo("9.0.0.0", _servers.address()));
}

} // namespace componenttest

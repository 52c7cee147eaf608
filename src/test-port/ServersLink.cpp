/*
 * Stands between the session and the real connection, and passes calls and events on in both
 * directions. What the servers send goes to the session first and is then parsed, to tell the test
 * of the start of a recording or to notice the acceptance of the session. Messages from the test
 * reach the same delegate, but are held in _early until that acceptance has been handled.
 */
#include "test-port/ServersLink.h"

#include <utility>

#include "session/protocol/backend_generated.h"
#include "test-port/TestPort.h"

namespace testport {

using namespace interprocess::ipcmessages;

namespace {

// Null when the bytes are no message.
const SolvaneProtocol::Message* read(const common::Bytes& message) {
    // The accessors follow offsets in the bytes unchecked, so nothing is read before the check.
    // The result points into the given bytes and is valid only while they are.
    flatbuffers::Verifier verifier(message.data(), message.size());
    return verifier.VerifyBuffer<SolvaneProtocol::Message>()
               ? flatbuffers::GetRoot<SolvaneProtocol::Message>(message.data())
               : nullptr;
}

bool isStartOfRecording(const SolvaneProtocol::Message& message) {
    using SolvaneProtocol::Session::SessionEvents::SessionEvent;
    const auto* const event = message.payload_as_SolvaneProtocol_Session_SessionEvents_SessionEventPayload();
    return event && event->event_type() == SessionEvent::RecordingStarted;
}

} // namespace

ServersLink::ServersLink(std::unique_ptr<common::IConnectionController> link,
                         common::ITaskScheduler& scheduler)
    : _link(std::move(link)), _queue(scheduler.createTaskQueue("TestPortServers")) {
    _link->setDelegate(this);
    TestPort::instance().on<MockConnectionMessage>([this](const MockConnectionMessage& message) {
        _isAccepted ? say(message.message) : _early.push_back(message.message);
    });
}

ServersLink::~ServersLink() {
    TestPort::instance().on<MockConnectionMessage>([](const auto&) {});
    _queue->finish([] {}, true);
    _link->setDelegate(nullptr);
}

// The session calls this when a technician has picked it up.
void ServersLink::resetBackoff() {
    _link->resetBackoff();
    TestPort::instance().tell(PickedUpReceived{});
}

void ServersLink::say(const common::Bytes& message) {
    if (auto* const owner = delegate()) owner->onMessage(message);
}

void ServersLink::onConnected(const std::string& proxyHost, std::uint16_t proxyPort,
                              const std::wstring& proxyUser, const std::wstring& proxyPassword) {
    if (auto* const owner = delegate()) owner->onConnected(proxyHost, proxyPort, proxyUser, proxyPassword);
}

void ServersLink::onDisconnected(bool willReconnect) {
    // Messages of the test are held again until the next acceptance; those already in _early stay
    // there.
    _isAccepted = false;
    if (auto* const owner = delegate()) owner->onDisconnected(willReconnect);
}

void ServersLink::onMessage(const common::Bytes& message) {
    say(message);
    const auto* const known = read(message);
    if (!known) return;
    if (isStartOfRecording(*known)) TestPort::instance().tell(RecordingStarted{});
    if (known->payload_type() != SolvaneProtocol::ServerPayload::ConnectToSessionAccepted) return;
    // Queued, so that the session handles the acceptance first.
    _queue->push([this] {
        // If the test sent A and B early, they go out here in that order, and C goes straight
        // through afterwards. The list is emptied first, so a later acceptance does not repeat
        // them.
        _isAccepted = true;
        for (const auto& early : std::exchange(_early, {})) say(early);
    });
}

void ServersLink::onProxyAuthenticationRequired(const std::string& proxy) {
    if (auto* const owner = delegate()) owner->onProxyAuthenticationRequired(proxy);
}

} // namespace testport

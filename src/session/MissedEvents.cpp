// IncomingMessages: what the client has missed while it had no link, and the chat's lines for all events.

#include <algorithm>
#include <limits>
#include <map>
#include <utility>

#include "session/IncomingMessages.h"
#include "session/ReceivedText.h"
#include "session/SessionController.h"

namespace solvane::service {
namespace {

using namespace sessionevents;
using common::SystemMessage;
using common::SystemMessageType;
using remoteaccess::RemoteAccessEvent;
using remoteaccess::RemoteAccessEventPayload;

// A line of megabytes would block the customer's windows, and with them "End Session". The customer's own
// lines are never so long.
std::string readablePart(const flatbuffers::String* line, MessageSource source) {
    const std::size_t longest = source == MessageSource::Technician ? 100'000 : 200'000;
    const auto text = beginningOf(line, longest);
    return line && text.size() < line->size() ? text + "..." : text;
}

// The technician who has picked the session up, or taken it over.
const flatbuffers::String* helperOf(const SessionEventPayload& event) {
    if (const auto* const pickedUp = event.event_as<PickedUp>()) return pickedUp->technician_name();
    const auto* const transferred = event.event_as<Transferred>();
    return transferred ? transferred->technician_name() : nullptr;
}

// The side that has started or ended a remote access.
const remoteaccess::RemoteAccessInitiator* initiatorOf(const SessionEventPayload& event) {
    const auto* const access = event.event_as<RemoteAccessEventPayload>();
    if (!access) return nullptr;
    if (const auto* const started = access->event_as<remoteaccess::Started>()) return started->initiator();
    const auto* const ended = access->event_as<remoteaccess::Ended>();
    return ended ? ended->initiator() : nullptr;
}

// The events that have to be handled again, by their time. The servers count whole seconds, so their own
// order decides between two events of the same second.
std::vector<const SessionEventPayload*> eventsToReplay(const std::vector<const SessionEventPayload*>& missed,
                                                       const std::string& lastKnownId) {
    using Position = std::size_t;
    // Of every kind but PickedUp, only the latest event counts.
    std::map<std::pair<SessionEvent, std::int16_t>, Position> latest;
    std::vector<Position> positions;
    bool isNew = false;
    for (Position i = 0; i < missed.size(); ++i) {
        const auto& event = *missed[i];
        switch (event.event_type()) {
            case SessionEvent::PickedUp:
                positions.push_back(i);
                break;
            case SessionEvent::PutOnTechnicalHold:
            case SessionEvent::ReturnedFromTechnicalHold:
            case SessionEvent::ClipboardSyncToggled:
                latest[{event.event_type(), {}}] = i;
                break;
            default:
                if (const auto* const initiator = initiatorOf(event); initiator && isNew)
                    latest[{event.event_type(), static_cast<std::int16_t>(initiator->party())}] = i;
        }
        isNew = isNew || beginningOf(event.id()) == lastKnownId;
    }
    for (const auto& [kind, position] : latest) positions.push_back(position);
    std::sort(positions.begin(), positions.end(), [&](Position one, Position other) {
        return std::pair(missed[one]->time(), one) < std::pair(missed[other]->time(), other);
    });

    std::vector<const SessionEventPayload*> events;
    for (const auto position : positions) events.push_back(missed[position]);
    return events;
}

} // namespace

std::int64_t IncomingMessages::toMilliseconds(std::int64_t seconds) {
    constexpr std::int64_t factor = 1000;
    constexpr auto limit = std::numeric_limits<std::int64_t>::max() / factor;
    return std::clamp(seconds, -limit, limit) * factor;
}

void IncomingMessages::onAccepted(const SolvaneProtocol::ConnectToSessionAccepted& accepted) {
    // The missed events tell whether a technician still helps.
    _rights.set(consent::Obstacle::NobodyHelps, true);
    if (!accepted.missed_events()) {
        _session.startRemoteControl();
        return _session.onAccepted();
    }

    const std::vector<const SessionEventPayload*> missed(accepted.missed_events()->begin(),
                                                         accepted.missed_events()->end());
    const bool isTraced = _logger.level() <= common::ILogger::Level::Trace;
    const auto lastKnownId = _params.getLastEventId();
    bool isThoughtPaused = false;
    std::string helper, knownHelper;
    for (const auto* event : missed) {
        if (isTraced) {
            _logger.trace("missed session event: '%s', id: '%s'", EnumNameSessionEvent(event->event_type()),
                          flatbuffers::GetCstring(event->id()));
        }
        if (const auto* const name = helperOf(*event)) helper = beginningOf(name);
        if (beginningOf(event->id()) == lastKnownId) knownHelper = helper;
        const auto* const access = event->event_as<RemoteAccessEventPayload>();
        if (!access) continue;
        setRemoteAccess(*access);
        isThoughtPaused = access->event_type() == RemoteAccessEvent::Paused;
    }
    const auto end = std::find_if(missed.begin(), missed.end(), [](const auto* event) {
        return event->event_type() == SessionEvent::Ended;
    });
    if (end != missed.end()) return onSessionEvent(**end, false);
    // The customer has clicked "Resume Sharing" while the link was away. Each pick-up tells of a pause, but
    // not of its end.
    if (isThoughtPaused && !_rights.stands(consent::Obstacle::Refused))
        _session.sendScreenShareCommand(false);

    _isHelping = false;
    for (const auto* event : eventsToReplay(missed, lastKnownId)) onSessionEvent(*event, true);
    // After a hold, the servers don't name a new technician again, so the name is set here. On hold and
    // without a new technician, an open question stays with the technician who has asked it.
    if (_isHelping || helper != knownHelper) setTechnician(helper.empty() ? _rights.asker() : helper);
    _rights.set(consent::Obstacle::NobodyHelps, !_isHelping);
    _params.setLastEventId(missed.empty() ? std::string() : beginningOf(missed.back()->id()));
    _session.startRemoteControl();
    std::string technician;
    for (const auto* event : missed) {
        if (const auto* const name = helperOf(*event)) technician = beginningOf(name);
        showInChat(*event, technician, true);
    }
    _session.onAccepted();
}

void IncomingMessages::showInChat(const SessionEventPayload& event, const std::string& technician,
                                  bool isHistory) {
    const auto id = beginningOf(event.id());
    const auto time = toMilliseconds(event.time());
    const auto show = [&](SystemMessageType type, SystemMessage message,
                          const std::vector<std::string>& arguments = {}) {
        _session.sendSystemMessageToUi({time, id, type, message, arguments});
    };
    if (const auto* const chat = event.event_as<ChatMessageReceived>()) {
        const auto sender = chat->sender_name() ? beginningOf(chat->sender_name()) : technician;
        const bool isOwn = chat->source() == MessageSource::Customer;
        return _session.post(ISessionController::Event::SendChatMessageToUi,
                             ChatLog::ChatMessage{time,
                                                  id,
                                                  isOwn ? std::string() : sender,
                                                  {readablePart(chat->text(), chat->source())},
                                                  isOwn,
                                                  isHistory});
    }
    if (const auto* const transfer = event.event_as<FileTransfers::FileTransferEventPayload>())
        return _session.files().onEvent(*transfer, technician, time, isHistory);
    if (const auto* const access = event.event_as<RemoteAccessEventPayload>()) {
        if (access->event_type() == RemoteAccessEvent::Started) _session.accessBegins(isHistory);
        return;
    }
    switch (event.event_type()) {
        case SessionEvent::Transferred:
            return show(SystemMessageType::Success, SystemMessage::SessionTransferred, {technician});
        case SessionEvent::RecordingStarted:
            return show(SystemMessageType::Alert, SystemMessage::SessionRecording);
        case SessionEvent::RecordingStopped:
            return show(SystemMessageType::Alert, SystemMessage::SessionRecordingStopped);
        default:
            break;
    }
}

} // namespace solvane::service

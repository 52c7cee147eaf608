// IncomingMessages: the events of the session, as they happen or after a new link. MissedEvents.cpp shows
// them in the chat.

#include "session/IncomingMessages.h"
#include "session/ReceivedText.h"
#include "session/SessionController.h"

namespace solvane::service {
namespace {

using Event = ISessionController::Event;
using Client = ISessionControllerClient;
using consent::Obstacle;

} // namespace

void IncomingMessages::onSessionEvent(const SessionEventPayload& event, bool isHistory) {
    const auto id = beginningOf(event.id());
    const auto* const name = sessionevents::EnumNameSessionEvent(event.event_type());
    _logger.debug("session event received: '%s', id: '%s'", name, id.c_str());
    handle(_sessionEvents, event.event_type(), name, event.event(), event, isHistory);
    // The next process skips the events up to this one, so it has to be handled first.
    if (!isHistory) _params.setLastEventId(id);
    if (!isHistory) showInChat(event, _rights.technician(), false);
}

void IncomingMessages::addSessionEvents() {
    using namespace sessionevents;
    auto& events = _sessionEvents;
    events.on<PickedUp>([this](const PickedUp& event, const auto&, bool isHistory) {
        if (!isHistory && event.technician_name()) setTechnician(beginningOf(event.technician_name()));
        if (!isHistory) _session.endPermissionRequest();
        setHelping(true, isHistory);
    });
    events.on<PutOnTechnicalHold>(
        [this](const auto&, const auto&, bool isHistory) { setHelping(false, isHistory); });
    events.on<ReturnedFromTechnicalHold>(
        [this](const auto&, const auto&, bool isHistory) { setHelping(true, isHistory); });
    events.on<Transferred>([this](const Transferred& event, const auto&, bool isHistory) {
        if (!isHistory && event.technician_name()) setTechnician(beginningOf(event.technician_name()));
    });
    events.on<Ended>([this](const Ended& event, const auto&, bool) {
        _session.post(Event::Ended, event.reason());
        _session.notify(&Client::onSessionControllerStopScreenBlanking);
    });
    events.on<ClipboardSyncToggled>([this](const ClipboardSyncToggled& event, const auto&, bool) {
        _session.notify(&Client::onSessionControllerClipboardSyncToggled, event.enabled());
    });
    events.on<remoteaccess::RemoteAccessEventPayload>(
        [this](const remoteaccess::RemoteAccessEventPayload& event, const auto&, bool isHistory) {
            const auto* const name = remoteaccess::EnumNameRemoteAccessEvent(event.event_type());
            _logger.debug("RemoteAccessEventPayload event received: '%s'", name);
            setRemoteAccess(event);
            handle(_remoteAccessEvents, event.event_type(), name, event.event(), isHistory);
        });
}

void IncomingMessages::addRemoteAccessEvents() {
    using namespace remoteaccess;
    auto& events = _remoteAccessEvents;
    events.on<Started>([this](const Started& event, bool isHistory) {
        if (!event.initiator()) return;
        if (event.initiator()->party() == RemoteAccessParty::Technician) {
            setTechnicianShows(true);
            _logger.info("SolvaneProtocol - Started - Tech!");
        } else if (event.initiator()->party() == RemoteAccessParty::Customer) {
            const bool doesTechnicianShow = _rights.stands(Obstacle::TechnicianShows);
            const bool isPaused = _rights.stands(Obstacle::Refused) && !doesTechnicianShow;
            _logger.info("SolvaneProtocol - Started - Customer%s! - %s",
                         doesTechnicianShow ? " overrode to Technician"
                         : isPaused         ? " overrode to Paused"
                                            : "",
                         isHistory ? "History" : "Active");
            if (isPaused) _session.sendScreenShareCommand(true);
        }
    });
    events.on<Ended>([this](const Ended& event, bool) {
        if (!event.initiator()) return;
        if (event.initiator()->party() == RemoteAccessParty::Technician) {
            setTechnicianShows(false);
            _logger.info("SolvaneProtocol - Ended - Technician!");
        } else if (event.initiator()->party() == RemoteAccessParty::Customer) {
            _logger.info("SolvaneProtocol - Ended - Customer!");
        }
    });
    // These events only repeat what the customer has clicked, and may be older than the latest click.
    events.on<Paused>([this](const auto&, bool) { _logger.info("SolvaneProtocol - Paused! - Active"); });
    events.on<Resumed>([this](const auto&, bool) { _logger.info("SolvaneProtocol - Resumed!- Active"); });
}

void IncomingMessages::setTechnician(const std::string& name) {
    if (_rights.setTechnician(name)) _session.askCustomer(_rights.technician());
}

void IncomingMessages::setHelping(bool isHelping, bool isHistory) {
    const auto event = isHelping ? Event::PickedUp : Event::Hold;
    _isHelping = isHelping;
    // The remote control of this link does not exist yet.
    if (isHistory) return _session.post(event);
    // The servers don't name the technician who returns from hold.
    if (isHelping && _rights.technician().empty()) setTechnician(_rights.asker());
    if (isHelping) _session.forgetPermissionAnswer();
    _rights.set(Obstacle::NobodyHelps, !isHelping);
    _session.raise(event);
}

void IncomingMessages::setRemoteAccess(const remoteaccess::RemoteAccessEventPayload& event) {
    if (event.event_type() != remoteaccess::RemoteAccessEvent::Started) return;
    _remoteAccessType = event.remote_access_type();
    _rights.set(Obstacle::OnlyLooks, _remoteAccessType == RemoteAccessType::RemoteView);
}

void IncomingMessages::setTechnicianShows(bool doesShow) {
    _params.setAgentScreenShareStarted(doesShow);
    _rights.set(Obstacle::TechnicianShows, doesShow);
}

} // namespace solvane::service

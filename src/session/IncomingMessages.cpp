#include "session/IncomingMessages.h"

#include "common/Constants.h"
#include "common/logging/TelemetryTags.h"
#include "session/SessionController.h"

namespace solvane::service {

using namespace SolvaneProtocol;
using Event = ISessionController::Event;

IncomingMessages::IncomingMessages(SessionController& session, SessionParams& params,
                                   consent::TechnicianRights& rights, common::ILogger& logger)
    : _session(session),
      _params(params),
      _rights(rights),
      _logger(logger),
      _metrics(logger),
      _payloads(rights, logger),
      _customerCommands(rights, logger),
      _fileBrowserCommands(rights, logger) {
    addPayloads();
    addSessionEvents();
    addRemoteAccessEvents();
    addCustomerCommands();
    addFileBrowserCommands();
}

void IncomingMessages::addPayloads() {
    using namespace common::metrics;
    _payloads.on<ConnectToSessionAccepted>(noRight, [this](const ConnectToSessionAccepted& accepted) {
        _metrics.report({tags::healthSessionConnectAccepted, {{names::version, common::clientVersion}}});
        onAccepted(accepted);
    });
    _payloads.on<ConnectToSessionRejected>(noRight, [this](const ConnectToSessionRejected&) {
        _metrics.report({tags::healthSessionConnectRejected, {}});
        _session.onRejected();
    });
    _payloads.on<SessionEventPayload>(
        noRight, [this](const SessionEventPayload& event) { onSessionEvent(event, false); });
    _payloads.on<MediaMessage>(noRight, [this](const MediaMessage& message) {
        // Not in a task: a signal that comes on hold would reach the remote control of the technician who
        // returns meanwhile.
        _session.raise(Event::ReceiveMediaMessage, flatbuffers::GetString(message.message()));
    });
    _payloads.on<RebootRequest>(
        Right::Change,
        [this](const RebootRequest& request) {
            const auto mode = request.mode();
            if (mode == RebootMode::Normal || mode == RebootMode::Forced)
                _session.notify(&ISessionControllerClient::onSessionControllerRebootRequest,
                                static_cast<int>(mode));
        },
        [this](const auto&) {
            _session.eventBlockSendingFailed("The customer does not allow a restart now.");
        });
    _payloads.on<OpenWebsite>(Right::Change, [this](const OpenWebsite& website) {
        const std::string url = flatbuffers::GetCstring(website.url());
        const std::string browser = flatbuffers::GetCstring(website.browser());
        _session.notify(&ISessionControllerClient::onSessionControllerOpenWebsite, browser, url);
    });
    _payloads.on<customercommands::CustomerCommandPayload>(
        noRight, [this](const customercommands::CustomerCommandPayload& payload) {
            const auto* const name = customercommands::EnumNameCustomerCommand(payload.command_type());
            _logger.info("customer command received: '%s'", name);
            handle(_customerCommands, payload.command_type(), name, payload.command());
        });
    _payloads.on<filebrowser::FileBrowserCommandPayload>(
        noRight, [this](const filebrowser::FileBrowserCommandPayload& payload) {
            const auto* const name = filebrowser::EnumNameFileBrowserCommand(payload.command_type());
            handle(_fileBrowserCommands, payload.command_type(), name, payload.command());
        });
}

void IncomingMessages::receive(const common::Bytes& bytes) {
    flatbuffers::Verifier verifier(bytes.data(), bytes.size());
    if (!verifier.VerifyBuffer<Message>(nullptr))
        return _logger.warning("A message of %zu bytes can't be read and is dropped", bytes.size());

    const auto* const message = flatbuffers::GetRoot<Message>(bytes.data());
    if (message->payload_type() == ServerPayload::Heartbeat) {
        _logger.trace("Heartbeat received");
        return _session.onHeartbeat();
    }
    const auto* const name = EnumNameServerPayload(message->payload_type());
    _logger.debug("message received: '%s'", name);
    handle(_payloads, message->payload_type(), name, message->payload());
}

} // namespace solvane::service

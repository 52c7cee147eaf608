#pragma once

#include <string>

#include "common/logging/ILogger.h"
#include "common/logging/MetricsCollector.h"
#include "connection/IConnectionController.h"
#include "session/CommandHandlers.h"
#include "session/SessionParams.h"
#include "session/protocol/backend_generated.h"

namespace solvane::service {

namespace sessionevents = SolvaneProtocol::Session::SessionEvents;
namespace remoteaccess = SolvaneProtocol::Session::RemoteAccessEvents;
namespace customercommands = SolvaneProtocol::Customer::CustomerCommands;
namespace filebrowser = SolvaneProtocol::FileTransfer::FileBrowserCommands;

class SessionController;

// Handles the messages of the servers. Each union of the protocol has a table, with a row for each member
// that the client knows. A row raises an event of the session, tells the observers, or answers at once. A row
// for a technician's command also names the right that the command needs. Lives on the main thread.
class IncomingMessages {
public:
    using RemoteAccessType = SolvaneProtocol::Session::RemoteAccessTypes::RemoteAccessType;
    using SessionEventPayload = sessionevents::SessionEventPayload;

    // All must outlive the object.
    IncomingMessages(SessionController& session, SessionParams& params, consent::TechnicianRights& rights,
                     common::ILogger& logger);

    // A message that makes no sense is dropped, with a line in the log.
    void receive(const common::Bytes& message);

    // The type of the latest remote access.
    RemoteAccessType remoteAccessType() const { return _remoteAccessType; }

private:
    // IncomingMessages.cpp
    void addPayloads();
    template <typename Handlers, typename Member, typename... Context>
    void handle(const Handlers& handlers, Member member, const char* name, const void* table,
                const Context&... context);

    // CustomerCommands.cpp
    void addCustomerCommands();
    void addFileBrowserCommands();

    // SessionEvents.cpp
    void addSessionEvents();
    void addRemoteAccessEvents();
    // The technician has picked the session up, or taken it over.
    void setTechnician(const std::string& name);
    void setHelping(bool isHelping, bool isHistory);
    void setTechnicianShows(bool doesShow);
    void setRemoteAccess(const remoteaccess::RemoteAccessEventPayload& event);
    void onSessionEvent(const SessionEventPayload& event, bool isHistory);

    // MissedEvents.cpp
    // The servers count seconds, the windows milliseconds.
    static std::int64_t toMilliseconds(std::int64_t seconds);
    void onAccepted(const SolvaneProtocol::ConnectToSessionAccepted& accepted);
    void showInChat(const SessionEventPayload& event, const std::string& technician, bool isHistory);

    SessionController& _session;
    SessionParams& _params;
    consent::TechnicianRights& _rights;
    common::ILogger& _logger;
    common::metrics::LocalSocketMetricsCollector _metrics;

    CommandHandlers<SolvaneProtocol::ServerPayload, SolvaneProtocol::ServerPayloadTraits> _payloads;
    UnionHandlers<sessionevents::SessionEvent, sessionevents::SessionEventTraits, const SessionEventPayload&,
                  bool /*isHistory*/>
        _sessionEvents;
    UnionHandlers<remoteaccess::RemoteAccessEvent, remoteaccess::RemoteAccessEventTraits, bool /*isHistory*/>
        _remoteAccessEvents;
    CommandHandlers<customercommands::CustomerCommand, customercommands::CustomerCommandTraits>
        _customerCommands;
    CommandHandlers<filebrowser::FileBrowserCommand, filebrowser::FileBrowserCommandTraits>
        _fileBrowserCommands;

    RemoteAccessType _remoteAccessType{};
    // Whether a technician helps, by the events so far.
    bool _isHelping = false;
};

template <typename Handlers, typename Member, typename... Context>
void IncomingMessages::handle(const Handlers& handlers, Member member, const char* name, const void* table,
                              const Context&... context) {
    if (handlers.handle(member, table, context...) == Handlers::Result::TableMissing)
        _logger.warning("'%s' came without its content and is dropped", name);
}

} // namespace solvane::service

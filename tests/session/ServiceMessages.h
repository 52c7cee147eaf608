#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "session/protocol/backend_generated.h"

// What the servers send, for tests that play them.
namespace servicemessages {

namespace events = SolvaneProtocol::Session::SessionEvents;
namespace remoteaccess = SolvaneProtocol::Session::RemoteAccessEvents;
namespace commands = SolvaneProtocol::Customer::CustomerCommands;
using Builder = flatbuffers::FlatBufferBuilder;
using Bytes = std::vector<std::uint8_t>;

template <typename Payload>
Bytes finish(Builder& builder, flatbuffers::Offset<Payload> payload) {
    using namespace SolvaneProtocol;
    builder.Finish(CreateMessage(builder, ServerPayloadTraits<Payload>::enum_value, payload.Union()));
    return {builder.GetBufferPointer(), builder.GetBufferPointer() + builder.GetSize()};
}

template <typename Command>
Bytes command(Builder& builder, flatbuffers::Offset<Command> command) {
    return finish(builder,
                  commands::CreateCustomerCommandPayload(
                      builder, commands::CustomerCommandTraits<Command>::enum_value, command.Union()));
}

// One thing that happens in a session; `build` makes its table.
struct Event {
    std::string id;
    std::int64_t seconds;
    events::SessionEvent type;
    std::function<flatbuffers::Offset<void>(Builder&)> build;

    auto write(Builder& builder) const {
        const auto table = build(builder);
        return events::CreateSessionEventPayload(builder, builder.CreateString(id), seconds, 0, type, table);
    }
    Bytes live() const {
        Builder builder;
        return finish(builder, write(builder));
    }
};

inline Event pickedUp(std::string id, std::int64_t seconds, std::string technician = "Anna") {
    return {std::move(id), seconds, events::SessionEvent::PickedUp, [technician](Builder& builder) {
                return events::CreatePickedUp(builder, builder.CreateString(technician)).Union();
            }};
}
inline Event hold(std::string id, std::int64_t seconds) {
    return {std::move(id), seconds, events::SessionEvent::PutOnTechnicalHold,
            [](Builder& builder) { return events::CreatePutOnTechnicalHold(builder).Union(); }};
}
inline Event back(std::string id, std::int64_t seconds) {
    return {std::move(id), seconds, events::SessionEvent::ReturnedFromTechnicalHold,
            [](Builder& builder) { return events::CreateReturnedFromTechnicalHold(builder).Union(); }};
}
inline Event recordingStarted(std::string id, std::int64_t seconds) {
    return {std::move(id), seconds, events::SessionEvent::RecordingStarted,
            [](Builder& builder) { return events::CreateRecordingStarted(builder).Union(); }};
}
inline Event ended(std::string id, std::int64_t seconds, events::EndReason reason) {
    return {std::move(id), seconds, events::SessionEvent::Ended,
            [reason](Builder& builder) { return events::CreateEnded(builder, reason).Union(); }};
}
inline Event chat(std::string id, std::int64_t seconds, events::MessageSource source, std::string text) {
    return {std::move(id), seconds, events::SessionEvent::ChatMessageReceived,
            [source, text](Builder& builder) {
                return events::CreateChatMessageReceived(builder, source, builder.CreateString(text)).Union();
            }};
}
// What happens to the screen that one side shows the other.
inline Event remoteAccess(std::string id, std::int64_t seconds, remoteaccess::RemoteAccessEvent type,
                          std::optional<remoteaccess::RemoteAccessParty> party = {},
                          SolvaneProtocol::Session::RemoteAccessTypes::RemoteAccessType kind = {}) {
    return {std::move(id), seconds,
            events::SessionEvent::SolvaneProtocol_Session_RemoteAccessEvents_RemoteAccessEventPayload,
            [type, party, kind](Builder& builder) {
                flatbuffers::Offset<remoteaccess::RemoteAccessInitiator> who;
                if (party) who = remoteaccess::CreateRemoteAccessInitiator(builder, *party);
                // The other tables hold no more.
                const auto table = remoteaccess::CreateStarted(builder, who).Union();
                return remoteaccess::CreateRemoteAccessEventPayload(builder, type, table, kind).Union();
            }};
}

inline Bytes accepted(const std::vector<Event>& missed) {
    Builder builder;
    std::vector<flatbuffers::Offset<events::SessionEventPayload>> written;
    for (const auto& event : missed) written.push_back(event.write(builder));
    return finish(builder,
                  SolvaneProtocol::CreateConnectToSessionAccepted(builder, builder.CreateVector(written)));
}

} // namespace servicemessages

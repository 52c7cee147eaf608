#include "component-test/FakeMessages.h"

#include <ctime>

#include "remote-control/protocol/datachannel_generated.h"
#include "session/protocol/backend_generated.h"
#include "text/Random.h"

namespace componenttest {

namespace protocol = SolvaneProtocol;
namespace commands = protocol::Customer::CustomerCommands;
namespace files = protocol::FileTransfer::FileBrowserCommands;
namespace events = protocol::Session::SessionEvents;
using flatbuffers::FlatBufferBuilder;
using flatbuffers::Offset;
using protocol::ServerPayload;

namespace {

Bytes toBytes(const FlatBufferBuilder& builder) {
    return {builder.GetBufferPointer(), builder.GetBufferPointer() + builder.GetSize()};
}

Bytes finish(FlatBufferBuilder& builder, ServerPayload type, Offset<void> payload) {
    builder.Finish(protocol::CreateMessage(builder, type, payload));
    return toBytes(builder);
}

template <typename Event>
Bytes finishEvent(FlatBufferBuilder& builder, Offset<Event> event) {
    const auto id = builder.CreateString(common::util::generateUuid());
    const auto session = builder.CreateString("Fake-Session-Id");
    const auto payload =
        events::CreateSessionEventPayload(builder, id, std::time(nullptr), session,
                                          events::SessionEventTraits<Event>::enum_value, event.Union());
    return finish(builder, ServerPayload::SolvaneProtocol_Session_SessionEvents_SessionEventPayload,
                  payload.Union());
}

template <typename Command>
Bytes finishCommand(FlatBufferBuilder& builder, Offset<Command> command) {
    const auto payload = commands::CreateCustomerCommandPayload(
        builder, commands::CustomerCommandTraits<Command>::enum_value, command.Union());
    return finish(builder, ServerPayload::SolvaneProtocol_Customer_CustomerCommands_CustomerCommandPayload,
                  payload.Union());
}

template <typename Payload>
Bytes finishInput(FlatBufferBuilder& builder, Offset<Payload> payload) {
    builder.Finish(rc::datachannel::CreateToCustomer(
        builder, rc::datachannel::InboundPayloadTraits<Payload>::enum_value, payload.Union()));
    return toBytes(builder);
}

} // namespace

Bytes createPickedUp() {
    FlatBufferBuilder builder;
    return finishEvent(builder, events::CreatePickedUp(builder));
}

Bytes createEnded() {
    FlatBufferBuilder builder;
    return finishEvent(builder, events::CreateEnded(builder, events::EndReason::TechnicianEndedTheSession));
}

Bytes createClipboardSyncToggled() {
    FlatBufferBuilder builder;
    return finishEvent(builder, events::CreateClipboardSyncToggled(builder, true));
}

Bytes createFileBrowserPermissionRequest() {
    FlatBufferBuilder builder;
    const auto command = files::CreateRequestPermission(builder);
    const auto payload = files::CreateFileBrowserCommandPayload(
        builder, files::FileBrowserCommand::RequestPermission, command.Union());
    return finish(builder,
                  ServerPayload::SolvaneProtocol_FileTransfer_FileBrowserCommands_FileBrowserCommandPayload,
                  payload.Union());
}

Bytes createSystemInfoPollingCommand(bool start) {
    FlatBufferBuilder builder;
    return start ? finishCommand(builder, commands::CreateStartSystemInfoPolling(builder))
                 : finishCommand(builder, commands::CreateStopSystemInfoPolling(builder));
}

Bytes createServiceModeRequest() {
    FlatBufferBuilder builder;
    const auto user = builder.CreateString("");
    const auto password = builder.CreateString("");
    return finishCommand(builder, commands::CreateServiceModeRequest(builder, user, password));
}

Bytes createSetClipboardText(const std::string& text) {
    FlatBufferBuilder builder;
    const auto written = builder.CreateString(text);
    return finishCommand(builder, commands::CreateSetClipboardText(builder, written));
}

Bytes createRebootRequest() {
    FlatBufferBuilder builder;
    return finish(builder, ServerPayload::RebootRequest, protocol::CreateRebootRequest(builder).Union());
}

Bytes createTextInputMessage(const std::string& text) {
    FlatBufferBuilder builder;
    const auto written = builder.CreateString(text);
    return finishInput(builder, rc::datachannel::CreateCharacterEvent(builder, written));
}

Bytes createCtrlAltDelMessage() {
    FlatBufferBuilder builder;
    return finishInput(builder, rc::datachannel::CreateCtrlAltDel(builder));
}

} // namespace componenttest

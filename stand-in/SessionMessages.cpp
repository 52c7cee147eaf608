#include "SessionMessages.h"

#include <flatbuffers/util.h>

#include <stdexcept>

#include "ProgramFolder.h"

using namespace SolvaneProtocol;
using flatbuffers::FlatBufferBuilder;
using flatbuffers::Offset;
using Session::SessionEvents::SessionEventPayload;

namespace {

flatbuffers::IDLOptions options() {
    flatbuffers::IDLOptions options;
    options.strict_json = true;
    options.output_default_scalars_in_json = true;
    options.indent_step = -1;
    return options;
}

const std::uint8_t* bytesOf(const std::string& text) {
    return reinterpret_cast<const std::uint8_t*>(text.data());
}

// Copies a finished table into a message. It contains no absolute positions, so it need not be written again.
// A client that has missed ten thousand events gets them quickly.
Offset<SessionEventPayload> include(const SessionEvent& event, FlatBufferBuilder& builder) {
    constexpr std::size_t alignment = sizeof(std::int64_t);
    builder.PreAlign(event.table.size(), alignment);
    builder.PushBytes(bytesOf(event.table), event.table.size());
    return builder.GetSize() - flatbuffers::ReadScalar<flatbuffers::uoffset_t>(event.table.data());
}

std::string finish(FlatBufferBuilder& builder, ServerPayload type, Offset<void> payload) {
    builder.Finish(CreateMessage(builder, type, payload));
    return {reinterpret_cast<const char*>(builder.GetBufferPointer()), builder.GetSize()};
}

} // namespace

const SessionEventPayload& SessionEvent::get() const {
    return *flatbuffers::GetRoot<SessionEventPayload>(table.data());
}

SessionMessages::SessionMessages() : _parser(options()) {
    const auto file = programFolder() / "backend.fbs";
    std::string schema;
    if (!flatbuffers::LoadFile(file.c_str(), false, &schema) || !_parser.Parse(schema.c_str()))
        throw std::runtime_error("the messages of sessions can't be read from " + file.string() + " " +
                                 _parser.error_);
}

std::string SessionMessages::parse(const char* root, const std::string& json) {
    _parser.SetRootType(root);
    if (!_parser.ParseJson(json.c_str())) throw std::runtime_error("no such message: " + _parser.error_);
    const auto& builder = _parser.builder_;
    return {reinterpret_cast<const char*>(builder.GetBufferPointer()), builder.GetSize()};
}

std::string SessionMessages::write(const std::string& json) {
    return parse("SolvaneProtocol.Message", json);
}

SessionEvent SessionMessages::writeEvent(const std::string& json) {
    constexpr auto type = "SolvaneProtocol.Session.SessionEvents.SessionEventPayload";
    SessionEvent event{{}, parse(type, json)};
    // The JSON parser accepts texts that others refuse, for example names without quotation marks.
    if (!GenerateTextFromTable(_parser, &event.get(), type, &event.json))
        throw std::runtime_error("this can't be said in JSON");
    return event;
}

std::string SessionMessages::happened(const SessionEvent& event) const {
    FlatBufferBuilder builder;
    const auto payload = include(event, builder);
    return finish(builder, ServerPayload::SolvaneProtocol_Session_SessionEvents_SessionEventPayload,
                  payload.Union());
}

std::string SessionMessages::accepted(const std::vector<SessionEvent>& events) const {
    FlatBufferBuilder builder;
    std::vector<Offset<SessionEventPayload>> missed;
    for (const auto& event : events) missed.push_back(include(event, builder));
    const auto payload = CreateConnectToSessionAccepted(builder, builder.CreateVector(missed));
    return finish(builder, ServerPayload::ConnectToSessionAccepted, payload.Union());
}

const ClientMessage* SessionMessages::read(const std::string& bytes) const {
    // A long list of files has more tables than the default limit. Each table needs at least four bytes.
    flatbuffers::Verifier verifier(bytesOf(bytes), bytes.size(), 64,
                                   static_cast<flatbuffers::uoffset_t>(bytes.size() / 4));
    if (!verifier.VerifyBuffer<ClientMessage>()) return nullptr;
    return flatbuffers::GetRoot<ClientMessage>(bytes.data());
}

std::string SessionMessages::toJson(const ClientMessage& message) const {
    std::string json;
    const bool isWhole = GenerateTextFromTable(_parser, &message, "SolvaneProtocol.ClientMessage", &json);
    return isWhole ? json : std::string();
}

#include "remote-control/Messages.h"

namespace rc {

ReceivedMessage::ReceivedMessage(const char* text) {
    try {
        _bytes = common::util::base64DecodeToBytes(text);
    } catch (const std::exception&) {
        return;
    }
    using Payload = datachannel::InboundPayload;
    flatbuffers::Verifier verifier(_bytes.data(), _bytes.size());
    if (!verifier.VerifyBuffer<datachannel::ToCustomer>()) return;
    const auto* const message = flatbuffers::GetRoot<datachannel::ToCustomer>(_bytes.data());
    const auto type = message->payload_type();
    const bool isKnown = datachannel::EnumNameInboundPayload(type)[0] != '\0';
    if (!isKnown || type == Payload::DataChannelTestPong || message->payload()) _message = message;
}

} // namespace rc

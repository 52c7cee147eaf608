#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "remote-control/protocol/datachannel_generated.h"
#include "text/Base64.h"

// The messages on the data channel. Their meaning is described in datachannel.fbs.
namespace rc {

// Returns the text to send for a payload.
template <typename Payload>
std::string finish(flatbuffers::FlatBufferBuilder& builder, flatbuffers::Offset<Payload> payload) {
    builder.Finish(datachannel::CreateToTechnician(
        builder, datachannel::OutboundPayloadTraits<Payload>::enum_value, payload.Union()));
    return common::util::base64Encode(builder.GetBufferPointer(), builder.GetSize());
}

// A message from the technician's page. Empty when it is damaged, or lacks the data for its type.
class ReceivedMessage {
public:
    explicit ReceivedMessage(const char* text);

    explicit operator bool() const { return _message != nullptr; }
    const datachannel::ToCustomer& operator*() const { return *_message; }

private:
    std::vector<std::uint8_t> _bytes;
    const datachannel::ToCustomer* _message = nullptr;
};

} // namespace rc

#pragma once

#include <string>

#include "remote-control/protocol/datachannel_generated.h"
#include "text/Base64.h"

// The messages on the data channel; datachannel.fbs says what they mean.
namespace rc {

// The text that is sent for a payload.
template <typename Payload>
std::string finish(flatbuffers::FlatBufferBuilder& builder, flatbuffers::Offset<Payload> payload) {
    builder.Finish(datachannel::CreateToTechnician(
        builder, datachannel::OutboundPayloadTraits<Payload>::enum_value, payload.Union()));
    return common::util::base64Encode(builder.GetBufferPointer(), builder.GetSize());
}

} // namespace rc

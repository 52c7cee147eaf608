#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "common/logging/ILogger.h"

namespace interprocess {

// One entry of a message queue.
struct DataLinkFrame {
    // Names of kinds of process.
    std::string from;
    std::string to;
    // The sender waits for an acknowledgement, which is this frame with `ack` set and the names exchanged.
    bool sync = false;
    std::int64_t id = 0;
    // For the listener of the other process, and not for its link to `from`.
    bool toListener = false;
    bool ack = false;
    // A protocol::Command in its JSON form.
    std::string payload;

    // Numbers are little-endian; texts have their length in four bytes before them.
    std::string encode() const;
    // A frame that can't be read is reported, and has an empty payload.
    static DataLinkFrame decode(std::string_view bytes, common::ILogger& logger);

    // How long a payload may be in a frame of this size.
    static std::size_t room(std::size_t frameSize, std::string_view from, std::string_view to);
};

} // namespace interprocess

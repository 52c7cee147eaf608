#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "common/events/Stoppable.h"
#include "interprocess/queues/DataLinkFrame.h"

namespace interprocess {

// A process's inbox, and the way into the inboxes of the other processes. Nothing here waits for another
// process.
class IDataLink : public common::Stoppable {
public:
    enum class Result {
        // There is no such inbox, or the frame doesn't fit into any.
        Failed,
        // Worth trying again: the inbox is full, or broken until its owner notices.
        Busy,
        Sent,
    };

    // Makes the inbox.
    virtual bool init(std::uint32_t maxMessages, std::uint32_t maxMessageSize) = 0;
    // To the inbox of frame.to. A quiet one leaves no line in the log.
    virtual Result send(const DataLinkFrame& frame, bool quiet) = 0;
    // The next frame for this process; nothing when the inbox is empty. What is no such frame is taken out
    // and reported.
    virtual std::optional<DataLinkFrame> receive() = 0;
    virtual std::string name() const = 0;
};

} // namespace interprocess

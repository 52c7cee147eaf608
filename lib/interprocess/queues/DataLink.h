#pragma once

#include <chrono>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "common/logging/ILogger.h"
#include "interprocess/queues/DataLinkFrame.h"

namespace interprocess {

// A process's inbox, and the way into the inboxes of the other processes. Nothing here waits for another
// process.
//
// An inbox is a message queue in a folder that only the client's own accounts can enter. Each start makes it
// anew, so that a process never reads what was meant for the one before it. The inbox stays when its process
// ends.
class DataLink {
public:
    enum class Result {
        // There is no such inbox, or the frame doesn't fit into any.
        Failed,
        // Worth trying again: the inbox is full, or broken until its owner notices.
        Busy,
        Sent,
    };

    DataLink(std::string installationId, std::string name, std::unique_ptr<common::ILogger> logger);
    ~DataLink();

    // Makes the inbox.
    bool init(std::uint32_t maxMessages, std::uint32_t maxMessageSize);
    // Sends to the inbox of frame.to. A quiet frame leaves no line in the log.
    Result send(const DataLinkFrame& frame, bool quiet);
    // Returns the next frame for this process, or nothing when the inbox is empty. Everything that is no such
    // frame is taken out and reported.
    std::optional<DataLinkFrame> receive();
    std::string name() const { return _name; }
    void stop();

private:
    using Clock = std::chrono::steady_clock;

    std::string queueName(const std::string& endpoint) const { return _installationId + "_" + endpoint; }
    bool makeQueue();
    Result trySend(const std::string& queue, const std::string& bytes);
    bool tryReceive(std::size_t& size);

    const std::string _installationId;
    const std::string _name;
    const std::unique_ptr<common::ILogger> _logger;
    // Only the .cpp knows the queue library.
    struct Queue;
    std::unique_ptr<Queue> _queue;
    std::uint32_t _maxMessages = 0;
    std::uint32_t _maxMessageSize = 0;
    std::string _buffer;
    // When to look again at inboxes that were found locked. Each look holds up the main thread.
    std::map<std::string, Clock::time_point> _locked;
};

} // namespace interprocess

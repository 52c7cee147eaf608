#pragma once

#include <chrono>
#include <filesystem>
#include <map>
#include <memory>
#include <string>

#include "common/logging/ILogger.h"
#include "interprocess/queues/IDataLink.h"

namespace interprocess {

// The inbox is a message queue in a folder that only the client's own accounts can enter. Each start makes it
// anew, so that a process never reads what was meant for the one before it. The inbox stays when the process
// ends.
class DataLink final : public IDataLink {
public:
    DataLink(std::string installationId, std::string name, std::unique_ptr<common::ILogger> logger);
    ~DataLink() override;

    // IDataLink
    bool init(std::uint32_t maxMessages, std::uint32_t maxMessageSize) override;
    Result send(const DataLinkFrame& frame, bool quiet) override;
    std::optional<DataLinkFrame> receive() override;
    std::string name() const override { return _name; }

    // Stoppable
    bool stop() override;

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

#pragma once

#include <memory>
#include <set>
#include <string>

#include "common/events/Stoppable.h"
#include "common/logging/ILogger.h"
#include "common/tasks/ITaskQueue.h"
#include "interprocess/queues/IAsynchronousDataLink.h"

namespace interprocess {

// Looks into the inbox ten times a second, since the queue library has no way to wait for a message. Lives on
// the main thread.
class AsynchronousDataLink final : public IAsynchronousDataLink, public common::Stoppable {
public:
    static constexpr std::uint32_t maxMessages = 100;
    static constexpr std::uint32_t maxMessageSize = 16'384;

    AsynchronousDataLink(std::unique_ptr<IDataLink> dataLink, std::unique_ptr<common::ITaskQueue> queue,
                         std::unique_ptr<common::ILogger> logger);
    ~AsynchronousDataLink() override;

    // IAsynchronousDataLink
    bool init() override;
    Result send(const std::string& to, const std::string& json, bool toListener, bool quiet) override;
    bool sendSync(const std::string& to, const std::string& json,
                  const std::function<bool()>& isThere) override;
    void receive() override { take(); }
    std::string name() const override { return _dataLink->name(); }

    // Stoppable
    bool stop() override;

private:
    void pollAfter(std::int64_t milliseconds);
    // Returns how many frames it has taken.
    int take();
    void handle(const DataLinkFrame& frame);
    DataLinkFrame frameTo(const std::string& to, const std::string& json);

    const std::unique_ptr<IDataLink> _dataLink;
    const std::unique_ptr<common::ITaskQueue> _queue;
    const std::unique_ptr<common::ILogger> _logger;
    // The numbers of the frames whose acknowledgement is still missing.
    std::set<std::int64_t> _unacknowledged;
    std::int64_t _lastId = 1;
};

} // namespace interprocess

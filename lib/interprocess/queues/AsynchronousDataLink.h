#pragma once

#include <functional>
#include <memory>
#include <set>
#include <string>

#include "common/events/Observable.h"
#include "common/events/Stoppable.h"
#include "common/logging/ILogger.h"
#include "common/tasks/ITaskQueue.h"
#include "interprocess/queues/Command.h"
#include "interprocess/queues/DataLink.h"

namespace interprocess {

struct ReceivedCommand {
    std::string from;
    bool toListener = false;
    protocol::Command command;
};

class IAsynchronousDataLinkClient {
public:
    virtual ~IAsynchronousDataLinkClient() = default;

    virtual void onReceive(const ReceivedCommand& received) = 0;
    // The sender has waited until the command was here.
    virtual void onSyncReceive(const ReceivedCommand& received) = 0;
    // After each look into the inbox, ten times a second.
    virtual void onTick() = 0;
};

// A process's one inbox, which all its links share. Each of them hears everything that arrives. The inbox is
// read ten times a second, since the queue library has no way to wait for a message. Lives on the main
// thread.
class AsynchronousDataLink final : public common::Observable<IAsynchronousDataLinkClient>,
                                   public common::Stoppable {
public:
    using Result = DataLink::Result;

    static constexpr std::uint32_t maxMessages = 100;
    static constexpr std::uint32_t maxMessageSize = 16'384;

    AsynchronousDataLink(std::unique_ptr<DataLink> dataLink, std::unique_ptr<common::ITaskQueue> queue,
                         std::unique_ptr<common::ILogger> logger);
    ~AsynchronousDataLink() override;

    bool init();
    // Tells whether the text lies in the other process's inbox.
    Result send(const std::string& to, const std::string& json, bool toListener, bool quiet);
    // Returns when the other process has taken the text. False when that takes more than 6 seconds, or when
    // the process has ended. Everything else that arrives meanwhile reaches the observers.
    bool sendSync(const std::string& to, const std::string& json, const std::function<bool()>& isThere);
    // Takes everything out of the inbox.
    void receive() { take(); }
    std::string name() const { return _dataLink->name(); }

    // Stoppable
    bool stop() override;

private:
    void pollAfter(std::int64_t milliseconds);
    // Returns how many frames it has taken.
    int take();
    void handle(const DataLinkFrame& frame);
    DataLinkFrame frameTo(const std::string& to, const std::string& json);

    const std::unique_ptr<DataLink> _dataLink;
    const std::unique_ptr<common::ITaskQueue> _queue;
    const std::unique_ptr<common::ILogger> _logger;
    // The numbers of the frames whose acknowledgement is still missing.
    std::set<std::int64_t> _unacknowledged;
    std::int64_t _lastId = 1;
};

} // namespace interprocess

#pragma once

#include <cstdint>
#include <memory>

#include "common/logging/ILogger.h"
#include "common/logging/MetricsCollector.h"
#include "common/tasks/ITaskQueue.h"
#include "interprocess/messages/RemoteControlMessages.h"

namespace rc {

// Watches whether somebody listens at the other end of the data channel: twice a second until the first
// message comes, then every five seconds. Lives on the main thread.
class ChannelWatch {
public:
    class Owner {
    public:
        virtual ~Owner() = default;
        virtual void sendPing() = 0;
        virtual void sendMonitorList() = 0;
        virtual void reportChannelFailure(interprocess::ipcmessages::FatalError::Type type,
                                          const char* message) = 0;
    };

    // Its tasks run in the queue, which ends before the watch does.
    ChannelWatch(Owner& owner, common::ITaskQueue& queue, common::ILogger& logger,
                 common::metrics::IMetricsCollector& metrics);

    void setConnected(bool isConnected);
    void start();
    void stop();
    // A message has come, whatever it says.
    void noteTraffic() { _hasTraffic = true; }

private:
    void greet();
    bool waitForTraffic();
    bool checkTraffic();
    void startReliabilityTest();
    void reportUnreliable(bool isError) const;

    Owner& _owner;
    common::ITaskQueue& _queue;
    common::ILogger& _logger;
    common::metrics::IMetricsCollector& _metrics;
    bool _isConnected = false;
    bool _isRunning = false;
    bool _hasTraffic = false;
    // Without an answer.
    std::uint32_t _pings = 0;
    bool _isFailureReported = false;
    // Tasks of a test that was stopped belong to a former round and end.
    unsigned _round = 0;
};

} // namespace rc

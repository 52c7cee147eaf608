#pragma once

#include <cstdint>

#include "common/logging/ILogger.h"
#include "common/logging/MetricsCollector.h"
#include "common/tasks/ITaskQueue.h"
#include "interprocess/messages/RemoteControlMessages.h"

namespace rc {

// Checks whether the technician's page answers on the data channel: twice a second until the first message,
// then every five seconds. Lives on the main thread.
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

    // The tasks run in the queue, which must end before this object.
    ChannelWatch(Owner& owner, common::ITaskQueue& queue, common::ILogger& logger,
                 common::metrics::LocalSocketMetricsCollector& metrics);

    void setConnected(bool isConnected);
    void start();
    void stop();
    // Call this for each received message.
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
    common::metrics::LocalSocketMetricsCollector& _metrics;
    bool _isConnected = false;
    bool _isRunning = false;
    bool _hasTraffic = false;
    // The number of pings without an answer.
    std::uint32_t _pings = 0;
    bool _isFailureReported = false;
    // Increases with each test, so that tasks of a former test end.
    unsigned _round = 0;
};

} // namespace rc

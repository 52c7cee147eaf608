#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>

#include "common/events/EventBus.h"
#include "common/logging/ILogger.h"
#include "common/logging/MetricsCollector.h"
#include "common/params/IParams.h"
#include "common/tasks/ITaskQueue.h"
#include "interprocess/messages/RemoteControlMessages.h"
#include "remote-control/CapturerMaker.h"
#include "remote-control/IDisplayObserver.h"
#include "remote-control/IScreenCapturer.h"

namespace rc {

// Makes sure that a screen capturer is working. It replaces the capturer when the monitors change or when one
// way to capture fails. While no picture is possible, for example on a locked computer, it waits and tries
// again. Each capturer shows the monitor that the technician has chosen. Lives on the main thread.
class CapturerKeeper final : public IDisplayObserver {
public:
    class Owner {
    public:
        virtual ~Owner() = default;
        // Call startCapturing to get pictures from this capturer.
        virtual void onCapturerReady(IScreenCapturer& capturer) = 0;
        // The capturer is about to end. There are no pictures until the next one is ready.
        virtual void onCapturerEnds() = 0;
        virtual void reportCaptureFailure(interprocess::ipcmessages::FatalError::RequiredAction action,
                                          const char* message) = 0;
    };

    // The arguments must outlive the keeper. The queue must be finished before the keeper is destroyed.
    CapturerKeeper(Owner& owner, common::IParams& params, common::ITaskQueue& queue, common::ILogger& logger,
                   common::metrics::LocalSocketMetricsCollector& metrics, CapturerMaker::Factory factory);

    void start();
    // Ends the capturer. Call this after the end of the queue: a waiting task could make a new capturer.
    void end();

    // Null while there is no capturer.
    IScreenCapturer* capturer() const { return _capturer.get(); }
    // Returns nothing without a capturer.
    std::optional<MonitorInfo> selectedMonitor() const;
    // Applies to all later capturers, also in the next process. Returns false when there is no such monitor.
    bool selectMonitor(std::int32_t id);

    // IDisplayObserver. Can be called on any thread.
    void onDisplayChanged() override;
    void reinitScreenCapture() override;

private:
    using ResultCode = IScreenCapturer::ResultCode;

    // Leads to one of the next two functions.
    void make(bool useFallback);
    void use(std::unique_ptr<IScreenCapturer> capturer);
    void onFailure(bool useFallback, ResultCode result);
    void report(bool useFallback, ResultCode result) const;
    // Can be called on any thread. Only the first call counts until the next capturer is made.
    void replaceOnce(bool useFallback);
    void replace(bool useFallback);
    void onUserBack();

    Owner& _owner;
    common::IParams& _params;
    common::ITaskQueue& _queue;
    common::ILogger& _logger;
    common::metrics::LocalSocketMetricsCollector& _metrics;
    CapturerMaker _maker;
    std::unique_ptr<IScreenCapturer> _capturer;
    // The monitor as it was when the technician chose it: each way to capture has its own numbers. Empty for
    // the primary monitor.
    std::optional<MonitorInfo> _chosenMonitor;
    std::atomic<bool> _isReplacing = false;
    // The monitors have changed since the latest capturer has read them.
    std::atomic<bool> _isOutdated = false;
    common::events::IEventBus::Connection _sessionChanges;
    // True after the first capturer.
    bool _hadCapturer = false;
    // The last failure. The same failure is reported only once.
    ResultCode _failure = ResultCode::Success;
};

} // namespace rc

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

// Keeps a screen capturer at work. When the monitors change or one way to take pictures fails, another
// capturer takes its place; when there is no picture to be had, as while the computer is locked or has no
// monitor, it follows as soon as there is. Each shows the monitor that the technician has chosen. Lives on
// the main thread.
class CapturerKeeper final : public IDisplayObserver {
public:
    class Owner {
    public:
        virtual ~Owner() = default;
        // Pictures come from this one. It waits for startCapturing.
        virtual void onCapturerReady(IScreenCapturer& capturer) = 0;
        // The capturer ends, and there are no pictures until the next one is ready.
        virtual void onCapturerEnds() = 0;
        virtual void reportCaptureFailure(interprocess::ipcmessages::FatalError::RequiredAction action,
                                          const char* message) = 0;
    };

    // All must outlive the keeper, and the queue must have finished before it goes.
    CapturerKeeper(Owner& owner, common::IParams& params, common::ITaskQueue& queue, common::ILogger& logger,
                   common::metrics::IMetricsCollector& metrics, CapturerMaker::Factory factory);
    ~CapturerKeeper() { _sessionChanges.disconnect(); }

    void start();
    // The capturer ends without another one. What still waits in the queue must not run any more.
    void end();

    // Null while there is none.
    IScreenCapturer* capturer() const { return _capturer.get(); }
    // Nothing without a capturer.
    std::optional<MonitorInfo> selectedMonitor() const;
    // Holds for all capturers to come, also those of the next process. False when there is no such monitor.
    bool selectMonitor(std::int32_t id);

    // IDisplayObserver, on any thread
    void onDisplayChanged() override;
    void reinitScreenCapture() override;

private:
    using ResultCode = IScreenCapturer::ResultCode;

    // One of the next two follows.
    void make(bool useFallback);
    void use(std::unique_ptr<IScreenCapturer> capturer);
    void onFailure(bool useFallback, ResultCode result);
    void report(bool useFallback, ResultCode result) const;
    // On any thread. What comes until another capturer is being made is the same change.
    void replaceOnce(bool useFallback);
    void replace(bool useFallback);
    void onUserBack();

    Owner& _owner;
    common::IParams& _params;
    common::ITaskQueue& _queue;
    common::ILogger& _logger;
    common::metrics::IMetricsCollector& _metrics;
    CapturerMaker _maker;
    std::unique_ptr<IScreenCapturer> _capturer;
    // As it was when the technician chose it: each way to capture has numbers of its own. Nothing for the
    // primary one.
    std::optional<MonitorInfo> _chosenMonitor;
    std::atomic<bool> _isReplacing = false;
    // The monitors have changed since the latest capturer began to look at them.
    std::atomic<bool> _isOutdated = false;
    common::events::IEventBus::Connection _sessionChanges;
    // Since the start.
    bool _hadCapturer = false;
    // Why there was no capturer the last time. One word of it is enough, however often it is tried.
    ResultCode _failure = ResultCode::Success;
};

} // namespace rc

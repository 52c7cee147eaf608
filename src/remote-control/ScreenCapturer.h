#pragma once

#include <chrono>
#include <condition_variable>
#include <map>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "remote-control/IScreenCapturer.h"
#include "remote-control/PointerImage.h"
#include "screen/server/IQDMScreenServer.h"

namespace rc {

// The windows that nobody is to see.
class FrameWindowFilter final : public IQDMWindowFilter {
public:
    void setWindows(const std::vector<HWND>& handles);

    // IQDMWindowFilter
    bool AddFilteredWindows(CQDMWindows& windows) const override;

private:
    CQDMWindows _windows;
};

// Captures with the screen server, when desktop duplication can't or is not to be used.
//
// A thread takes a picture at each tick while somebody watches and sleeps otherwise. All public functions may
// be called on any thread; the longest that they wait for is one picture.
class ScreenCapturer final : public IScreenCapturer, private IQDMMouseEventHandler {
public:
    ScreenCapturer(bool drawCursor, int framesPerSecond);
    ~ScreenCapturer() override;

    // qdmmedialib::IVideoCaptureListener
    void OnVideoFrameSinkChange(qdmmedialib::IVideoFrameSink* sink) override;

    // IScreenCapturer
    ResultCode init() override;
    std::vector<ScreenSharingRect> getScreenSharingRects() const override;
    MonitorList getMonitorList() const override;
    bool selectMonitor(std::int32_t monitorId) override;
    void setFilteredWindows(const std::vector<HWND>& windows) override;
    bool startCapturing() override;
    bool stopCapturing() override;
    void pauseCapturing() override;
    std::int32_t getSelectedMonitorId() const override;
    void simulateError() override;

private:
    using Clock = std::chrono::steady_clock;
    using Lock = std::unique_lock<std::mutex>;

    struct ServerDestroyer {
        void operator()(IQDMScreenServer* server) const { DestroyScreenServer(server); }
    };

    // IQDMMouseEventHandler
    void OnCursorShape(const CQDMCursor& cursor) override;
    void OnCursorPosition(POINT position) override;

    void list(const CQDMMonitor& monitor, std::int32_t id);
    bool show(std::int32_t id, const CQDMMonitor& monitor);

    // The thread.
    void run();
    void sendPicture();
    qdmmedialib::IVideoFrame* toMediaFrame(const CQDMFrame& frame);

    bool isWanted() const { return _isCapturing && _sink; }

    const bool _drawCursor;
    const std::chrono::milliseconds _interval;
    mutable common::Logger _logger{"ScreenCapturer"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};

    // For everything that follows.
    mutable std::mutex _mutex;
    std::condition_variable _changed;
    FrameWindowFilter _filter;
    // Null when this computer can't do it.
    const std::unique_ptr<IQDMScreenServer, ServerDestroyer> _server;
    std::unique_ptr<IQDMScreen> _screen;
    MonitorList _monitors;
    std::map<std::int32_t, CQDMMonitor> _sources;
    std::vector<ScreenSharingRect> _shared;
    qdmmedialib::IVideoFrameSink* _sink = nullptr;
    bool _isRunning = true;
    bool _isCapturing = false;
    bool _isErrorSimulated = false;
    bool _isFirstFrameSent = false;

    std::mutex _pointerMutex;
    PointerImage _pointer;
    POINT _hotspot{};
    POINT _pointerPosition{};

    std::thread _thread;
};

} // namespace rc

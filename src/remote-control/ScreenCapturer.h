#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <map>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "remote-control/CaptureOptions.h"
#include "remote-control/IScreenCapturer.h"
#include "remote-control/PointerImage.h"
#include "screen/server/IQDMScreenServer.h"

namespace rc {

// The windows to hide: a fixed list, and those of another filter.
class FrameWindowFilter final : public IQDMWindowFilter {
public:
    explicit FrameWindowFilter(const IQDMWindowFilter* more) : _more(more) {}

    void setWindows(const std::vector<HWND>& handles);
    // Whether there may be windows to hide.
    bool isNeeded() const { return _more || !_windows.empty(); }

    // IQDMWindowFilter
    bool AddFilteredWindows(CQDMWindows& windows) const override;

private:
    const IQDMWindowFilter* const _more;
    CQDMWindows _windows;
};

// The fallback capturer. It uses the screen server when desktop duplication is not possible or not wanted.
//
// While a technician watches, a thread takes a picture at each tick. Otherwise it sleeps. All public
// functions can be called on any thread. They wait for one picture at most.
class ScreenCapturer final : public IScreenCapturer, private IQDMMouseEventHandler {
public:
    ScreenCapturer(bool drawCursor, int framesPerSecond, const CaptureOptions& options = {});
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

    // Only after init.
    IQDMScreenStat& statistics() { return _screen->GetStat(); }

private:
    using Clock = std::chrono::steady_clock;

    // A mutex that serves its threads in order. With a plain mutex, the capturing thread could lock it again
    // at once while pictures take long, and a pause would wait for ever.
    class Mutex {
    public:
        void lock() {
            const std::lock_guard turn(_turn);
            _mutex.lock();
        }
        void unlock() { _mutex.unlock(); }

    private:
        std::mutex _turn;
        std::mutex _mutex;
    };

    struct ServerDestroyer {
        void operator()(IQDMScreenServer* server) const { DestroyScreenServer(server); }
    };

    // IQDMMouseEventHandler
    void OnCursorShape(const CQDMCursor& cursor) override;
    void OnCursorPosition(POINT position) override;

    void list(const CQDMMonitor& monitor, std::int32_t id);
    bool show(std::int32_t id, const CQDMMonitor& monitor);

    // The capturing thread.
    void run();
    void sendPicture();
    bool findSharedWindows(CQDMWindows& windows) const;
    qdmmedialib::IVideoFrame* takePicture();
    bool takeChanges(CQDMFrame& frame);
    void keepPicture(CQDMImageBuffer& image, const CQDMRect& area);
    qdmmedialib::IVideoFrame* toMediaFrame(CQDMImageBuffer& image, const CQDMRect& area);
    CQDMImageBuffer& placeOnMonitor(const CQDMFrame* frame, const CQDMRect& area);

    bool isWanted() const { return _isCapturing && _sink; }
    const CQDMMonitor& selectedMonitor() const { return _sources.at(_monitors.selectedMonitorId); }

    const CaptureOptions _options;
    const bool _drawCursor;
    const std::chrono::milliseconds _interval;
    mutable common::Logger _logger{"ScreenCapturer"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};

    // Protects the members below.
    mutable Mutex _mutex;
    std::condition_variable_any _changed;
    FrameWindowFilter _filter;
    // The only visible windows, if windows were chosen.
    CQDMWindows _sharedWindows;
    // A picture of the monitor's size, for the pictures of single windows.
    std::unique_ptr<CQDMImageBuffer> _board;
    // The last sent picture without the pointer, and its place on the desktop.
    std::unique_ptr<CQDMImageBuffer> _last;
    CQDMRect _lastArea;
    // Null when this computer does not support it.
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

    // Set when a picture must be sent without a change on the screen.
    std::atomic<bool> _isPictureDue = false;

    std::mutex _pointerMutex;
    PointerImage _pointer;
    POINT _hotspot{};
    POINT _pointerPosition{};

    std::thread _thread;
};

} // namespace rc

#pragma once

#include <chrono>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "remote-control/DesktopDuplication.h"
#include "remote-control/IScreenCapturer.h"
#include "remote-control/PointerImage.h"

namespace rc {

// The usual capturer. It uses desktop duplication.
//
// Windows can't wait for several monitors at once. So each monitor has a thread that waits for changes and
// keeps the latest picture. Another thread combines the pictures and sends them. All threads sleep while
// nothing changes or no technician watches. All public functions can be called on any thread and return at
// once, except init, which waits for the screen, and the destructor, which can take half a second.
class ScreenCapturerDeskDup final : public IScreenCapturer {
public:
    ScreenCapturerDeskDup(bool drawCursor, int framesPerSecond);
    ~ScreenCapturerDeskDup() override;

    // qdmmedialib::IVideoCaptureListener
    void OnVideoFrameSinkChange(qdmmedialib::IVideoFrameSink* sink) override;

    // common::Delegate. After this, the former delegate gets no more calls.
    void setDelegate(IDisplayObserver* delegate) override;

    // IScreenCapturer
    ResultCode init() override;
    std::vector<ScreenSharingRect> getScreenSharingRects() const override;
    MonitorList getMonitorList() const override;
    bool selectMonitor(std::int32_t monitorId) override;
    // Windows can't hide windows in these pictures. So there are no pictures while the list is not empty.
    void setFilteredWindows(const std::vector<HWND>& windows) override;
    bool startCapturing() override;
    bool stopCapturing() override;
    void pauseCapturing() override;
    std::int32_t getSelectedMonitorId() const override;
    void simulateError() override;

private:
    using Clock = std::chrono::steady_clock;
    using Lock = std::unique_lock<std::mutex>;

    struct Output {
        OutputDuplication source;
        // Null before the first picture.
        ComPtr<ID3D11Texture2D> picture = {};
        bool isShown = false;
        // The picture was not sent yet.
        bool isNew = false;
        // The thread waits for a change, so the picture is up to date.
        bool isWatching = false;
        // A picture is needed even if nothing has changed.
        bool isAskedFor = false;
        std::optional<Clock::time_point> failingSince = {};
        std::thread thread = {};
    };

    // The functions of the threads.
    void run();
    ResultCode attachAndDuplicate();
    void watch(Output& output);
    HRESULT take(Lock& lock, Output& output);
    HRESULT keepPicture(Output& output, IDXGIResource& desktop);
    void readPointer(Output& output, const DXGI_OUTDUPL_FRAME_INFO& information);
    void noteResult(Output& output, HRESULT result);
    // The time since which a monitor has failed, for the one that has failed longest.
    std::optional<Clock::time_point> failingSince() const;
    void sendPicture();

    bool isWanted() const { return _isCapturing && _sink && !_hasHiddenWindows; }
    bool hasNews() const;
    void showAnew();

    const bool _drawCursor;
    const std::chrono::milliseconds _interval;
    mutable common::Logger _logger{"ScreenCapturerDeskDup"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};

    // Locked while the delegate is called.
    std::mutex _delegateMutex;

    // Protects the members below. A thread does not hold it while it waits for its monitor.
    mutable std::mutex _mutex;
    std::condition_variable _changed;
    std::optional<ResultCode> _result;
    ComPtr<IDXGIFactory1> _factory;
    std::vector<std::unique_ptr<Output>> _outputs;
    MonitorList _monitors;
    std::vector<ScreenSharingRect> _shared;
    RECT _area{};
    qdmmedialib::IVideoFrameSink* _sink = nullptr;
    bool _isRunning = true;
    bool _isCapturing = false;
    bool _hasHiddenWindows = false;
    bool _isConfigurationChanged = false;
    bool _isErrorSimulated = false;
    bool _isFirstFrameSent = false;
    Clock::time_point _nextFrame{};
    PointerImage _pointer;
    // The combined picture of several monitors.
    std::vector<std::uint32_t> _canvas;

    std::thread _thread;
};

} // namespace rc

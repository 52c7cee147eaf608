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

// Captures with desktop duplication.
//
// The system can't wait for several monitors at once, so each has a thread that waits for its changes and
// keeps its latest picture; one more puts together what is shown and hands it on. They sleep while nothing
// changes or nobody watches. All public functions may be called on any thread and wait for none of them,
// except init, which waits for the screen, and the destructor, which can take half a second.
class ScreenCapturerDeskDup final : public IScreenCapturer {
public:
    ScreenCapturerDeskDup(bool drawCursor, int framesPerSecond);
    ~ScreenCapturerDeskDup() override;

    // qdmmedialib::IVideoCaptureListener
    void OnVideoFrameSinkChange(qdmmedialib::IVideoFrameSink* sink) override;

    // common::Delegate. Afterwards the former one is not called any more.
    void setDelegate(IDisplayObserver* delegate) override;

    // IScreenCapturer
    ResultCode init() override;
    std::vector<ScreenSharingRect> getScreenSharingRects() const override;
    MonitorList getMonitorList() const override;
    bool selectMonitor(std::int32_t monitorId) override;
    // There is no way to leave windows out of the system's pictures. So there is none while some are named.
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
        // Null until the first one has come.
        ComPtr<ID3D11Texture2D> picture = {};
        bool isShown = false;
        // Not yet handed on.
        bool isNew = false;
        // Its thread waits for a change, so the picture is what the monitor shows.
        bool isWatching = false;
        // Somebody wants it although nothing may have changed.
        bool isAskedFor = false;
        std::optional<Clock::time_point> failingSince = {};
        std::thread thread = {};
    };

    // The threads.
    void run();
    ResultCode attachAndDuplicate();
    void watch(Output& output);
    HRESULT take(Lock& lock, Output& output);
    HRESULT keepPicture(Output& output, IDXGIResource& desktop);
    void readPointer(Output& output, const DXGI_OUTDUPL_FRAME_INFO& information);
    void noteResult(Output& output, HRESULT result);
    // Since when the monitor has failed that has done so for longest.
    std::optional<Clock::time_point> failingSince() const;
    void sendPicture();

    bool isWanted() const { return _isCapturing && _sink && !_hasHiddenWindows; }
    bool hasNews() const;
    void showAnew();

    const bool _drawCursor;
    const std::chrono::milliseconds _interval;
    mutable common::Logger _logger{"ScreenCapturerDeskDup"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};

    // Held while the delegate is called.
    std::mutex _delegateMutex;

    // For everything that follows. A thread waits for its monitor without it.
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
    // Several monitors in one picture.
    std::vector<std::uint32_t> _canvas;

    std::thread _thread;
};

} // namespace rc

#pragma once

#include <cstdint>
#include <vector>

#include "common/events/Delegate.h"
#include "qdmmedialib.h"
#include "remote-control/IDisplayObserver.h"
#include "remote-control/MonitorList.h"
#include "windows.h"

namespace rc {

// Takes pictures of the customer's screen and gives them to the media library.
//
// It works while capturing is switched on and the library has a sink for pictures. A technician who begins to
// watch gets a picture at once, even if the screen does not change. When the capturer can't go on, it tells
// the delegate and must be replaced.
class IScreenCapturer : public qdmmedialib::IVideoCaptureListener, public common::Delegate<IDisplayObserver> {
public:
    enum class ResultCode : std::int32_t {
        Success,
        ScreenServerNotStarted,
        ScreenNotCreated,
        CaptureNotStarted,
        NoMonitors,
        ScopeNotSet,
        NoPrimaryMonitor,
        UnsupportedColorDepth,
        DeviceFailed,
        DuplicationFailed,
        DuplicationAccessDenied,
        Unknown,
    };
    static const char* resultCodeToString(ResultCode code);

    virtual ResultCode init() = 0;
    // The visible monitors, with their places on the desktop.
    virtual std::vector<ScreenSharingRect> getScreenSharingRects() const = 0;
    virtual MonitorList getMonitorList() const = 0;
    // Selects one monitor, or the entry for all of them. Returns false when there is no such monitor.
    virtual bool selectMonitor(std::int32_t monitorId) = 0;
    virtual void setFilteredWindows(const std::vector<HWND>& windows) = 0;
    virtual bool startCapturing() = 0;
    virtual bool stopCapturing() = 0;
    virtual void pauseCapturing() = 0;
    // Returns -1 when no monitor is selected.
    virtual std::int32_t getSelectedMonitorId() const = 0;
    // Makes every later capture fail.
    virtual void simulateError() = 0;
};

} // namespace rc

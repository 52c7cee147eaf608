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
// Pictures are made while capturing is switched on and the library has a sink for them. Somebody who begins
// to watch a screen that stands still gets one picture at once. The delegate hears when the capturer can't go
// on: another one then has to take its place.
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
    // The monitors that are shown, with their places on the desktop.
    virtual std::vector<ScreenSharingRect> getScreenSharingRects() const = 0;
    virtual MonitorList getMonitorList() const = 0;
    // One monitor, or the entry for all of them. False when there is none to show.
    virtual bool selectMonitor(std::int32_t monitorId) = 0;
    virtual void setFilteredWindows(const std::vector<HWND>& windows) = 0;
    virtual bool startCapturing() = 0;
    virtual bool stopCapturing() = 0;
    virtual void pauseCapturing() = 0;
    // -1 when there is none.
    virtual std::int32_t getSelectedMonitorId() const = 0;
    // From now on every attempt fails.
    virtual void simulateError() = 0;
};

} // namespace rc

#include "screen/grabber/ScreenCompositor.h"

CQDMScreenCompositor::CQDMScreenCompositor(CQDMCaptureScope& scope) : CQDMWindowGrabber(scope) {
    if (IsReady()) Log(QDMLogLevel::Debug, "Screen compositor grabber was successfully created.");
}

bool CQDMScreenCompositor::SelectWindows(CQDMWindows& windows) const {
    CQDMWindows captured;
    if (!GetCaptureScope().CollectCapturedWindows(captured)) return false;
    for (auto window = windows.begin(); window != windows.end();) {
        window = captured.count(*window) ? std::next(window) : windows.erase(window);
    }
    return true;
}

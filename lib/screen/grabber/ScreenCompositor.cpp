#include "screen/grabber/ScreenCompositor.h"

CQDMScreenCompositor::CQDMScreenCompositor(CQDMCaptureScope& scope) : CQDMWindowGrabber(scope) {
    if (IsReady()) Log(QDMLogLevel::Debug, "Screen compositor grabber was successfully created.");
}

bool CQDMScreenCompositor::SelectWindows(Selection& windows) const {
    CQDMWindows captured;
    if (!GetCaptureScope().CollectCapturedWindows(captured)) return false;
    auto& shown = windows.shown;
    for (auto window = shown.begin(); window != shown.end();) {
        window = captured.count(*window) ? std::next(window) : shown.erase(window);
    }
    return true;
}

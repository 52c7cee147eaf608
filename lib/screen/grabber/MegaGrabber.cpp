#include "screen/grabber/MegaGrabber.h"

CQDMMegaGrabber::CQDMMegaGrabber(CQDMCaptureScope& scope) : CQDMWindowGrabber(scope) {
    if (IsReady()) Log(QDMLogLevel::Debug, "MEGAGRABBER was successfully created.");
}

bool CQDMMegaGrabber::SelectWindows(Selection& windows) const {
    CQDMWindows excluded;
    if (!GetCaptureScope().CollectExcludedWindows(excluded)) return false;
    for (const auto& window : excluded) windows.shown.erase(window);
    return true;
}

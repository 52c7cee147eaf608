#include "screen/display/Window.h"

CQDMRegion_Win32 CQDMWindow::GetVisibleRegion() const {
    CQDMRect rect;
    if (!IsWindowVisible(_handle) || !GetWindowRect(_handle, &rect)) return {};
    return CQDMRegion_Win32(rect);
}

#include "screen/display/Window.h"

CQDMRect CQDMWindow::GetVisualRect() const {
    CQDMRect rect;
    return IsWindowVisible(_handle) && GetWindowRect(_handle, &rect) ? rect : CQDMRect();
}

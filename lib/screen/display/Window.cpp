#include "screen/display/Window.h"

#include <algorithm>

CQDMRect CQDMWindow::GetVisualRect() const {
    WINDOWINFO about{};
    about.cbSize = sizeof about;
    return GetWindowInfo(_handle, &about) ? CQDMRect(about.rcWindow) : CQDMRect();
}

CQDMRegion_Win32 CQDMWindow::GetVisibleRegion(const CQDMWindows& ignored) const {
    const CQDMRegion_Win32 whole(GetVisualRect());
    const auto windows = QDMGetDesktopWindows();
    const auto own = std::find(windows.begin(), windows.end(), *this);
    // Nobody knows what lies above it.
    if (own == windows.end()) return whole;
    auto visible = whole;
    for (auto above = windows.begin(); above != own && !visible.IsEmpty(); ++above) {
        WINDOWINFO about{};
        about.cbSize = sizeof about;
        if (ignored.count(*above) > 0 || !GetWindowInfo(above->GetHandle(), &about)) continue;
        if (!(about.dwExStyle & WS_EX_LAYERED)) visible.Subtract(CQDMRegion_Win32(about.rcWindow));
    }
    return visible;
}

std::vector<CQDMWindow> QDMGetDesktopWindows() {
    std::vector<CQDMWindow> windows;
    EnumDesktopWindows(
        nullptr,
        [](HWND window, LPARAM list) -> BOOL {
            reinterpret_cast<std::vector<CQDMWindow>*>(list)->emplace_back(window);
            return TRUE;
        },
        reinterpret_cast<LPARAM>(&windows));
    return windows;
}

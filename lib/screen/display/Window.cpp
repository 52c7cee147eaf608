#include "screen/display/Window.h"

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

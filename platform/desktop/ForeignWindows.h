#pragma once

#include <xcb/xproto.h>

#include <string>

#include "windef.h"

namespace platform {

// The windows of other programs get handles that none of this process has.
constexpr ULONG_PTR foreignWindow = ULONG_PTR(1) << 40;

inline HWND toHandle(xcb_window_t window) {
    return reinterpret_cast<HWND>(foreignWindow | window);
}
inline xcb_window_t toForeignWindow(HWND handle) {
    return static_cast<xcb_window_t>(reinterpret_cast<ULONG_PTR>(handle) & 0xFFFFFFFF);
}
// The X server's number of a window that can be seen, also of this process; 0 of another one. What Qt calls a
// window's id is that number itself.
xcb_window_t xWindowOf(HWND handle);
bool bringToTop(HWND handle);

class Screen;
// The process that has made a window, 0 when nobody knows. The X server says it, since a program can write
// what it likes into its window's properties.
DWORD processOf(const Screen& screen, xcb_window_t window);
// Whatever its type; empty when the window has no such property, or is gone.
std::string propertyOf(const Screen& screen, xcb_window_t window, xcb_atom_t name);

} // namespace platform

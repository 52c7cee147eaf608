#pragma once

#include <xcb/xproto.h>

#include <string>

#include "windef.h"

namespace platform {

// Windows of other programs get handles from here on. No window of this process has such a handle.
constexpr ULONG_PTR foreignWindow = ULONG_PTR(1) << 40;

inline HWND toHandle(xcb_window_t window) {
    return reinterpret_cast<HWND>(foreignWindow | window);
}
inline xcb_window_t toForeignWindow(HWND handle) {
    return static_cast<xcb_window_t>(reinterpret_cast<ULONG_PTR>(handle) & 0xFFFFFFFF);
}
// The X server's number of a visible window, also of this process. 0 for an invisible one. Qt uses this
// number as the window's id.
xcb_window_t xWindowOf(HWND handle);
bool bringToTop(HWND handle);

class Screen;
// The process that has created a window, or 0. The answer comes from the X server: the window's properties
// can contain anything.
DWORD processOf(const Screen& screen, xcb_window_t window);
// Reads a property of any type. Empty when the property or the window does not exist.
std::string propertyOf(const Screen& screen, xcb_window_t window, xcb_atom_t name);

} // namespace platform

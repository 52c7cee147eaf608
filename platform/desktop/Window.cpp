#include <utility>

#include "platform/desktop/Desktop.h"
#include "platform/desktop/DisplayWatch.h"
#include "platform/desktop/InputNote.h"
#include "platform/desktop/MachineListener.h"
#include "platform/desktop/Overlay.h"
#include "platform/system/Errors.h"
#include "processthreadsapi.h"
#include "text/Text.h"
#include "winbase.h"
#include "wtsapi32.h"

using platform::desktop;
using platform::succeeded;

namespace {

// Returns null and sets the last error when there is no such window. Call this under the lock.
platform::Window* findWindow(HWND handle) {
    const auto window = desktop().windows.find(handle);
    if (window != desktop().windows.end()) return &window->second;
    SetLastError(ERROR_INVALID_WINDOW_HANDLE);
    return nullptr;
}

BOOL setSessionNotifications(HWND handle, std::optional<DWORD> notifications) {
    const std::lock_guard lock(desktop().mutex);
    auto* const window = findWindow(handle);
    if (!window) return FALSE;
    window->sessionNotifications = notifications;
    return TRUE;
}

} // namespace

ATOM RegisterClassA(const WNDCLASSA* windowClass) {
    const auto name = text::toWide(windowClass->lpszClassName);
    WNDCLASSW wide{};
    wide.lpfnWndProc = windowClass->lpfnWndProc;
    wide.lpszClassName = name.c_str();
    return RegisterClassW(&wide);
}

ATOM RegisterClassW(const WNDCLASSW* windowClass) {
    const std::lock_guard lock(desktop().mutex);
    const bool isNew = desktop().classes.emplace(windowClass->lpszClassName, windowClass->lpfnWndProc).second;
    // Classes are found by name. The number only reports success.
    return isNew || succeeded(ERROR_CLASS_ALREADY_EXISTS) ? 0xC000 : 0;
}

BOOL UnregisterClassA(LPCSTR className, HINSTANCE instance) {
    return UnregisterClassW(text::toWide(className).c_str(), instance);
}

BOOL UnregisterClassW(LPCWSTR className, HINSTANCE) {
    const std::lock_guard lock(desktop().mutex);
    for (const auto& [handle, window] : desktop().windows) {
        if (window.className == className) return succeeded(ERROR_CLASS_HAS_WINDOWS);
    }
    return desktop().classes.erase(className) > 0 || succeeded(ERROR_CLASS_DOES_NOT_EXIST);
}

HWND CreateWindowExA(DWORD extendedStyle, LPCSTR className, LPCSTR, DWORD style, int x, int y, int width,
                     int height, HWND parent, HANDLE menu, HINSTANCE instance, void* parameter) {
    return CreateWindowExW(extendedStyle, text::toWide(className).c_str(), nullptr, style, x, y, width,
                           height, parent, menu, instance, parameter);
}

HWND CreateWindowExW(DWORD extendedStyle, LPCWSTR className, LPCWSTR, DWORD style, int, int, int, int, HWND,
                     HANDLE, HINSTANCE, void*) {
    // Restore the keyboard if a killed process has left it changed.
    [[maybe_unused]] static const bool isInOrder = (platform::restoreKeyboardAfterDeadProcess(), true);
    // Each handle is used only once, so that a message to a closed window reaches no other one.
    static ULONG_PTR lastHandle = 0x10000;
    HWND handle;
    {
        const std::lock_guard lock(desktop().mutex);
        desktop().ownQueue();
        const auto windowClass = desktop().classes.find(className);
        if (windowClass == desktop().classes.end()) {
            SetLastError(ERROR_CANNOT_FIND_WND_CLASS);
            return nullptr;
        }
        handle = reinterpret_cast<HWND>(lastHandle += 2);
        desktop().windows[handle] = {GetCurrentThreadId(), className, windowClass->second, 0, {}};
    }
    if (extendedStyle & WS_EX_LAYERED) platform::createOverlay(handle);
    if (style & WS_CAPTION) platform::watchDisplay(handle);
    platform::listenWhileThereAreWindows();
    return handle;
}

BOOL DestroyWindow(HWND handle) {
    {
        const std::lock_guard lock(desktop().mutex);
        const auto* const window = findWindow(handle);
        if (!window) return FALSE;
        if (window->thread != GetCurrentThreadId()) return succeeded(ERROR_ACCESS_DENIED);
        desktop().removeWindow(handle);
    }
    platform::removeOverlay(handle);
    platform::unwatchDisplay(handle);
    platform::listenWhileThereAreWindows();
    return TRUE;
}

LRESULT DefWindowProcW(HWND window, UINT message, WPARAM, LPARAM) {
    if (message == WM_QUERYENDSESSION) return TRUE;
    if (message == WM_CLOSE) {
        platform::noteClose();
        DestroyWindow(window);
    }
    return 0;
}

LONG_PTR GetWindowLongPtrW(HWND handle, int index) {
    const std::lock_guard lock(desktop().mutex);
    const auto* const window = findWindow(handle);
    if (!window) return 0;
    return index == GWLP_USERDATA ? window->userData : succeeded(ERROR_INVALID_INDEX);
}

LONG_PTR SetWindowLongPtrW(HWND handle, int index, LONG_PTR value) {
    const std::lock_guard lock(desktop().mutex);
    auto* const window = findWindow(handle);
    if (!window) return 0;
    return index == GWLP_USERDATA ? std::exchange(window->userData, value) : succeeded(ERROR_INVALID_INDEX);
}

BOOL WTSRegisterSessionNotification(HWND window, DWORD flags) {
    return setSessionNotifications(window, flags);
}

BOOL WTSUnRegisterSessionNotification(HWND window) {
    return setSessionNotifications(window, {});
}

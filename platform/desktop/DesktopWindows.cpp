// All windows of the desktop at once, of whatever program. Real, on X11.

#include <stdexcept>
#include <vector>

#include "platform/desktop/Composition.h"
#include "platform/desktop/ForeignWindows.h"
#include "platform/system/Errors.h"
#include "winerror.h"
#include "wingdi.h"

using namespace platform;

namespace {

// While a thread keeps the screen as it is.
thread_local std::shared_ptr<Composition> frozen;
thread_local std::unique_lock<std::recursive_mutex> frozenLock;

} // namespace

HWND GetDesktopWindow() {
    return toHandle(XCB_NONE);
}

BOOL EnumDesktopWindows(HDESK, WNDENUMPROC visit, LPARAM parameter) try {
    const auto composition = Composition::open();
    std::vector<HWND> handles;
    {
        const auto lock = composition->take();
        const auto& windows = composition->look();
        for (auto window = windows.rbegin(); window != windows.rend(); ++window) {
            if (window->isShown) handles.push_back(toHandle(window->window));
        }
    }
    for (const HWND handle : handles) {
        if (!visit(handle, parameter)) return FALSE;
    }
    return TRUE;
} catch (const std::runtime_error&) {
    return succeeded(ERROR_NOT_SUPPORTED);
}

BOOL GetWindowInfo(HWND handle, WINDOWINFO* information) try {
    const auto composition = Composition::open();
    const auto lock = composition->take();
    const auto* const window = composition->find(toForeignWindow(handle));
    if (!window) return succeeded(ERROR_INVALID_WINDOW_HANDLE);
    information->rcWindow = window->area;
    return TRUE;
} catch (const std::runtime_error&) {
    return succeeded(ERROR_NOT_SUPPORTED);
}

BOOL LockWindowUpdate(HWND window) try {
    if (window) {
        if (frozen) return FALSE;
        auto composition = Composition::open();
        frozenLock = composition->take();
        composition->freeze();
        frozen = std::move(composition);
    } else if (frozen) {
        frozen->thaw();
        frozenLock = {};
        frozen = nullptr;
    }
    return TRUE;
} catch (const std::runtime_error&) {
    return succeeded(ERROR_NOT_SUPPORTED);
}

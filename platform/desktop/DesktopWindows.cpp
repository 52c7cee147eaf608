// The windows of all programs on the desktop. Real, on X11.

#include <algorithm>
#include <stdexcept>
#include <vector>

#include "platform/desktop/Composition.h"
#include "platform/desktop/ForeignWindows.h"
#include "platform/system/Errors.h"
#include "winerror.h"
#include "wingdi.h"
#include "winuser.h"

using namespace platform;

namespace {

// Set while this thread has stopped all changes of the screen.
thread_local std::shared_ptr<Composition> frozen;
thread_local std::unique_lock<std::recursive_mutex> frozenLock;

// The thread's own list of windows, used while there is no composition.
struct OwnWindows {
    Screen screen;
    WindowTree tree{screen};
};
thread_local std::unique_ptr<OwnWindows> own;

// Uses the composition's list if there is one: while the screen is stopped, only its connection gets answers.
template <typename Use>
void useWindows(const Use& use) {
    if (const auto composition = Composition::current()) {
        own = nullptr;
        const auto lock = composition->take();
        return use(composition->tree());
    }
    if (!own || !own->screen.isAlive()) own = std::make_unique<OwnWindows>();
    use(own->tree);
}

} // namespace

HWND GetDesktopWindow() {
    return toHandle(XCB_NONE);
}

BOOL EnumDesktopWindows(HDESK, WNDENUMPROC visit, LPARAM parameter) try {
    std::vector<HWND> handles;
    useWindows([&](WindowTree& tree) {
        const auto& windows = tree.look();
        for (auto window = windows.rbegin(); window != windows.rend(); ++window) {
            if (window->isShown) handles.push_back(toHandle(window->window));
        }
    });
    for (const HWND handle : handles) {
        if (!visit(handle, parameter)) return FALSE;
    }
    return TRUE;
} catch (const std::runtime_error&) {
    return succeeded(ERROR_NOT_SUPPORTED);
}

// A closed window still counts while its frame is on the screen.
BOOL GetWindowInfo(HWND handle, WINDOWINFO* information) try {
    bool isFound = false;
    useWindows([&](WindowTree& tree) {
        if (!frozen) tree.look();
        const auto* const window = tree.find(xWindowOf(handle));
        if (!window) return;
        isFound = true;
        information->rcWindow = window->area;
    });
    return isFound || succeeded(ERROR_INVALID_WINDOW_HANDLE);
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

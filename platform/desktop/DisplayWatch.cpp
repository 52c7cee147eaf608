#include "platform/desktop/DisplayWatch.h"

#include <xcb/randr.h>

#include <map>
#include <mutex>
#include <stdexcept>

#include "platform/desktop/ScreenEvents.h"
#include "wingdi.h"

namespace platform {
namespace {

class DisplayWatch {
public:
    explicit DisplayWatch(HWND window) : _window(window) {
        const auto& screen = _events.screen();
        // Monitors that a user defines in software are only reported as a change of the root window.
        const std::uint32_t wanted = XCB_EVENT_MASK_STRUCTURE_NOTIFY;
        xcb_change_window_attributes(screen.connection(), screen.root(), XCB_CW_EVENT_MASK, &wanted);
        if (screen.hasExtension(xcb_randr_id)) {
            xcb_randr_select_input(screen.connection(), screen.root(),
                                   XCB_RANDR_NOTIFY_MASK_SCREEN_CHANGE | XCB_RANDR_NOTIFY_MASK_CRTC_CHANGE |
                                       XCB_RANDR_NOTIFY_MASK_OUTPUT_CHANGE);
        }
        _monitors = screen.monitors();
        _events.start([this](const auto&) { onEvent(); });
    }

private:
    void onEvent() {
        auto monitors = _events.screen().monitors();
        if (monitors == _monitors) return;
        _monitors = std::move(monitors);
        PostMessageW(_window, WM_DISPLAYCHANGE, 0, 0);
    }

    const HWND _window;
    std::vector<Monitor> _monitors;
    // The last member, so it is destroyed first: its thread uses the others.
    ScreenEvents _events;
};

struct Watches {
    std::mutex mutex;
    std::map<HWND, std::unique_ptr<DisplayWatch>> all;
};

// Never destroyed: static objects may own windows.
Watches& watches() {
    static auto& instance = *new Watches;
    return instance;
}

} // namespace

void watchDisplay(HWND window) {
    try {
        auto watch = std::make_unique<DisplayWatch>(window);
        const std::lock_guard lock(watches().mutex);
        watches().all[window] = std::move(watch);
    } catch (const std::runtime_error&) {
        // Without a screen there are no changes.
    }
}

void unwatchDisplay(HWND window) {
    const std::lock_guard lock(watches().mutex);
    watches().all.erase(window);
}

} // namespace platform

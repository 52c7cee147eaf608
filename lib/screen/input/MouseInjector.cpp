#include "screen/input/MouseInjector.h"

#include "screen/input/Marker.h"
#include "screen/runtime/Log.h"

namespace {

struct Button {
    const char* name;
    DWORD down;
    DWORD up;
};
constexpr Button buttons[] = {{"left", MOUSEEVENTF_LEFTDOWN, MOUSEEVENTF_LEFTUP},
                              {"right", MOUSEEVENTF_RIGHTDOWN, MOUSEEVENTF_RIGHTUP},
                              {"middle", MOUSEEVENTF_MIDDLEDOWN, MOUSEEVENTF_MIDDLEUP}};

int sizeOf(const char* direction, int desktop, int screen) {
    if (const int size = GetSystemMetrics(desktop)) return size;
    const int size = GetSystemMetrics(screen);
    QDMLog(QDMLogLevel::Warning, "TISrv", "TISrvImpl",
           "Failed to get the %s of the virtual screen. The screen %s is set to %d pixels.", direction,
           direction, size);
    return size;
}

// Windows counts from 0 to 65535 across the whole desktop.
DWORD share(int place, int start, int size) {
    return size > 1 ? static_cast<DWORD>((place - start) * 65535.0 / (size - 1) + 0.5) : 0;
}

} // namespace

void QDMMouseInjector::inject(const QDMMouseInput& input) {
    if (input.isMove()) move(input.flags, input.x, input.y);
    if (input.flags & MOUSEEVENTF_WHEEL) {
        mouse_event(input.flags, 0, 0, static_cast<DWORD>(input.y), injectionMarker);
    }
    if (input.flags & MOUSEEVENTF_HWHEEL) {
        mouse_event(input.flags, 0, 0, static_cast<DWORD>(input.x), injectionMarker);
    }
    for (std::size_t button = 0; button < std::size(buttons); ++button) {
        if (input.flags & buttons[button].down) setButton(button, true);
        if (input.flags & buttons[button].up) setButton(button, false);
    }
}

void QDMMouseInjector::move(DWORD flags, int x, int y) const {
    const int width = sizeOf("width", SM_CXVIRTUALSCREEN, SM_CXSCREEN);
    const int height = sizeOf("height", SM_CYVIRTUALSCREEN, SM_CYSCREEN);
    mouse_event(flags, share(x, GetSystemMetrics(SM_XVIRTUALSCREEN), width),
                share(y, GetSystemMetrics(SM_YVIRTUALSCREEN), height), 0, injectionMarker);
}

void QDMMouseInjector::setButton(std::size_t button, bool isDown) {
    constexpr std::size_t middle = 2;
    if (isDown) {
        // For a left-handed customer, Windows swaps the buttons of injected clicks, too. Swap them back.
        const bool isExchanged = button != middle && GetSystemMetrics(SM_SWAPBUTTON);
        _held[button] = isExchanged ? 1 - button : button;
        mouse_event(buttons[*_held[button]].down, 0, 0, 0, injectionMarker);
    } else if (_held[button]) {
        mouse_event(buttons[*_held[button]].up, 0, 0, 0, injectionMarker);
        _held[button].reset();
    }
}

void QDMMouseInjector::releaseButtons() {
    for (std::size_t button = 0; button < std::size(buttons); ++button) {
        if (!_held[button]) continue;
        QDMLog(QDMLogLevel::Debug, "TISrv", "CQDMTerminalInputServer", "Releasing stuck %s mouse button.",
               buttons[button].name);
        setButton(button, false);
    }
}

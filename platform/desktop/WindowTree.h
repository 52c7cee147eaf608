#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "platform/desktop/Screen.h"

namespace platform {

// A window on the desktop, visible or not.
struct DesktopWindow {
    // The child of the root window: the window manager's frame, if there is one.
    xcb_window_t frame;
    // The program's own window.
    xcb_window_t window;
    // The program's name for itself, such as "XTerm", and the window to which a dialog or menu belongs. Many
    // menus have neither.
    std::string className;
    xcb_window_t owner;
    bool isShown;
    // True for menus and similar windows.
    bool isUnmanaged;
    // Includes the frame's border.
    RECT area;
    std::uint16_t border;
    xcb_visualid_t visual;
    // This number changes when the painted content may be lost: when the window appears or changes its size.
    unsigned painting;
    // This number changes each time the window appears.
    unsigned opening;
};

// Keeps the list of the desktop's windows up to date with events of the X server. Used by one thread at a
// time. It handles all events of its connection.
class WindowTree {
public:
    explicit WindowTree(const Screen& screen);

    // Returns the present windows, the lowest first. Only windows that have changed cost time.
    const std::vector<DesktopWindow>& look();
    // Returns the windows of the last look().
    const std::vector<DesktopWindow>& windows() const { return _windows; }
    // Returns null when the window was not visible.
    const DesktopWindow* find(xcb_window_t window) const;
    // The area that includes all places from which windows have disappeared since the last call.
    RECT takeLeftPlaces() { return std::exchange(_leftPlaces, RECT{}); }

private:
    // Data that stays the same while a window is visible.
    struct Identity {
        xcb_window_t window;
        std::string className;
        xcb_window_t owner;
    };
    static Identity identify(const Screen& screen, xcb_window_t frame);

    void note(const xcb_generic_event_t& event);
    void leavePlace(xcb_window_t frame);
    void read();

    const Screen& _screen;
    bool _isCurrent = false;
    std::vector<DesktopWindow> _windows;
    // All windows by their frames.
    std::map<xcb_window_t, Identity> _identities;
    std::map<xcb_window_t, unsigned> _paintings;
    std::map<xcb_window_t, unsigned> _openings;
    unsigned _lastPainting = 0;
    RECT _leftPlaces{};
};

} // namespace platform

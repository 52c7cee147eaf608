#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "platform/desktop/Screen.h"

namespace platform {

// One that lies on the desktop, whether it can be seen or not.
struct DesktopWindow {
    // The root's child: the window manager's frame, if there is one.
    xcb_window_t frame;
    // The program's own, which is what the program and its user mean by the window.
    xcb_window_t window;
    // Its program's name for itself, such as "XTerm", and the window that it is a dialog or a menu of. Many a
    // menu has neither.
    std::string className;
    xcb_window_t owner;
    bool isShown;
    // Such as a menu.
    bool isUnmanaged;
    // With the frame's border.
    RECT area;
    std::uint16_t border;
    xcb_visualid_t visual;
    // Another number when what was painted may be lost: when it appears, and with another size.
    unsigned painting;
    // Another number each time that it appears.
    unsigned opening;
};

// Keeps the list of the desktop's windows with the X server's events, for one thread at a time. It takes all
// events of its connection.
class WindowTree {
public:
    explicit WindowTree(const Screen& screen);

    // As they lie at this moment, the lowest first. Only what has changed costs more than one question.
    const std::vector<DesktopWindow>& look();
    // As they lay then.
    const std::vector<DesktopWindow>& windows() const { return _windows; }
    // Null when it could not be seen.
    const DesktopWindow* find(xcb_window_t window) const;
    // Reaches over all places that windows have left since the last time.
    RECT takeLeftPlaces() { return std::exchange(_leftPlaces, RECT{}); }

    // What does not change while a window is shown.
    struct Identity {
        xcb_window_t window;
        std::string className;
        xcb_window_t owner;
    };
    static Identity identify(const Screen& screen, xcb_window_t frame);

private:
    void note(const xcb_generic_event_t& event);
    void leavePlace(xcb_window_t frame);
    void read();

    const Screen& _screen;
    bool _isCurrent = false;
    std::vector<DesktopWindow> _windows;
    // All by their frames.
    std::map<xcb_window_t, Identity> _identities;
    std::map<xcb_window_t, unsigned> _paintings;
    std::map<xcb_window_t, unsigned> _openings;
    unsigned _lastPainting = 0;
    RECT _leftPlaces{};
};

} // namespace platform

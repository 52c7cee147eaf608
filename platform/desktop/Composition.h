#pragma once

#include <xcb/render.h>

#include <map>
#include <memory>
#include <mutex>

#include "platform/desktop/Pixels.h"
#include "platform/desktop/WindowTree.h"

namespace platform {

// Pictures of single windows, each whole, whatever covers it on the screen. The X server keeps them for as
// long as this lives, and draws with them.
class Composition {
public:
    // The process has one, which its users share. Throws std::runtime_error when the screen can't do it.
    static std::shared_ptr<Composition> open();
    // Null when nobody has it open.
    static std::shared_ptr<Composition> current();
    ~Composition();
    Composition(const Composition&) = delete;
    Composition& operator=(const Composition&) = delete;

    const Screen& screen() const { return _screen; }

    // What follows is for the thread that has this, which may have it several times.
    std::unique_lock<std::recursive_mutex> take() { return std::unique_lock(_mutex); }

    WindowTree& tree() { return _tree; }
    // Keeps all programs from changing anything on the screen. Other connections of this process wait too.
    void freeze();
    void thaw();

    // An area of the given size in the target, from a place in the window. The root stands for the desktop's
    // own picture, without any window.
    void draw(xcb_render_picture_t target, int x, int y, int width, int height, xcb_window_t window,
              int sourceX, int sourceY);
    void clear(xcb_render_picture_t target, int x, int y, int width, int height);

    xcb_render_pictformat_t screenFormat() const { return _formats.at(_screen.screen().root_visual); }

private:
    Composition();

    void drawDesktop(xcb_render_picture_t target, const xcb_rectangle_t& place, int sourceX, int sourceY);
    void wipeStrangePixels();

    const Screen _screen;
    std::map<xcb_visualid_t, xcb_render_pictformat_t> _formats;
    xcb_atom_t _desktopPicture = XCB_ATOM_NONE;
    WindowTree _tree;
    // When a window was last looked at, by its frame.
    struct Known {
        RECT area;
        unsigned painting;
    };
    std::map<xcb_window_t, Known> _known;
    bool _isFrozen = false;
    std::recursive_mutex _mutex;
};

// A picture that the X server keeps and draws into. To be used while one has the composition.
class Surface {
public:
    Surface(std::shared_ptr<Composition> composition, int width, int height);
    ~Surface();
    Surface(const Surface&) = delete;
    Surface& operator=(const Surface&) = delete;

    // Null when the X server is gone. Valid until the next time.
    const std::uint8_t* fetch(int x, int y, int width, int height);

    const int width;
    const int height;
    const std::shared_ptr<Composition> composition;
    const xcb_pixmap_t pixmap;
    const xcb_render_picture_t picture;

private:
    const Pixels _pixels;
};

} // namespace platform

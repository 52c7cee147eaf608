#pragma once

#include <xcb/render.h>

#include <map>
#include <memory>
#include <mutex>

#include "platform/desktop/Pixels.h"
#include "platform/desktop/WindowTree.h"

namespace platform {

// Pictures of single windows. Each one is complete, also where other windows cover it. The X server keeps the
// pictures while this object lives.
class Composition {
public:
    // Returns the shared composition of the process. Throws std::runtime_error when the X server does not
    // support it.
    static std::shared_ptr<Composition> open();
    // Returns null when the composition is not in use.
    static std::shared_ptr<Composition> current();
    ~Composition();
    Composition(const Composition&) = delete;
    Composition& operator=(const Composition&) = delete;

    const Screen& screen() const { return _screen; }

    // Lock this before using the functions below. A thread can lock it several times.
    std::unique_lock<std::recursive_mutex> take() { return std::unique_lock(_mutex); }

    WindowTree& tree() { return _tree; }
    // Stops all changes of the screen by other programs. Other connections of this process have to wait, too.
    void freeze();
    void thaw();

    // Draws a part of the window into the target. The root window stands for the picture of the desktop
    // without windows.
    void draw(xcb_render_picture_t target, int x, int y, int width, int height, xcb_window_t window,
              int sourceX, int sourceY);
    void clear(xcb_render_picture_t target, int x, int y, int width, int height);

    xcb_render_pictformat_t screenFormat() const { return _formats.at(_screen.screen().root_visual); }

private:
    Composition();

    void drawDesktop(xcb_render_picture_t target, const xcb_rectangle_t& place, int sourceX, int sourceY);
    void clearPixelsOfOtherWindows();

    const Screen _screen;
    std::map<xcb_visualid_t, xcb_render_pictformat_t> _formats;
    xcb_atom_t _desktopPicture = XCB_ATOM_NONE;
    WindowTree _tree;
    // When each window was last checked, by its frame.
    struct Known {
        RECT area;
        unsigned painting;
    };
    std::map<xcb_window_t, Known> _known;
    bool _isFrozen = false;
    std::recursive_mutex _mutex;
};

// A picture in the X server's memory. Lock the composition to use it.
class Surface {
public:
    Surface(std::shared_ptr<Composition> composition, int width, int height);
    ~Surface();
    Surface(const Surface&) = delete;
    Surface& operator=(const Surface&) = delete;

    // Returns null when the X server has gone. The pixels are valid until the next call.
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

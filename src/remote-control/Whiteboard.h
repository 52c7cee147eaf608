#pragma once

#include "common/logging/Logger.h"
#include "wingdi.h"

namespace rc {

// A transparent window above all others. The technician's page paints a rectangle on it, and measures the
// time until the picture shows it. Clicks go through the window.
class Whiteboard final {
public:
    ~Whiteboard();

    bool init();
    bool isValid() const;
    // Removes the rectangle and hides the window.
    bool clear();
    // The place is in desktop coordinates.
    bool setBoardSize(int x, int y, int width, int height);
    bool show();
    // The place is in the coordinates of the board.
    bool drawRectangle(int x, int y, int width, int height, int red, int green, int blue);

    const RECT& place() const { return _place; }

private:
    common::Logger _logger{"Whiteboard"};
    HWND _window = nullptr;
    // Empty while nothing is painted.
    RECT _place{};
};

} // namespace rc

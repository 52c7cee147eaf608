#pragma once

#include "common/logging/Logger.h"
#include "wingdi.h"

namespace rc {

// A place above all windows on which the technician's page paints a rectangle, to measure how long it takes
// until the picture shows it. Clicks go through it.
class Whiteboard final {
public:
    ~Whiteboard();

    bool init();
    bool isValid() const;
    // Empties and hides it.
    bool clear();
    // On the desktop.
    bool setBoardSize(int x, int y, int width, int height);
    bool show();
    // On the board.
    bool drawRectangle(int x, int y, int width, int height, int red, int green, int blue);

    const RECT& place() const { return _place; }

private:
    common::Logger _logger{"Whiteboard"};
    HWND _window = nullptr;
    // Without a size while nothing is painted.
    RECT _place{};
};

} // namespace rc

#pragma once

#include <deque>

#include "remote-control/Whiteboard.h"
#include "support/ScreenSession.h"

// Shows a different colour in each corner of the customer's screen, in front of all windows. This reveals a
// picture that is mirrored or has exchanged colours.
class Painting {
public:
    static constexpr int upperLeft = 0xC83232, upperRight = 0x32A050, lowerLeft = 0x3250C8,
                         lowerRight = 0xE0C040;

    Painting(int width, int height) : _width(width), _height(height) {
        for (const auto& [x, y, colour] : corners()) {
            auto& board = _boards.emplace_back();
            board.init();
            board.setBoardSize(x, y, size, size);
            board.show();
            board.drawRectangle(0, 0, size, size, colour >> 16, colour >> 8, colour);
        }
    }

    void isSeenOn(const ScreenPage& page, int tolerance = 12) const {
        const auto dimensions = std::to_string(_width) + "x" + std::to_string(_height);
        for (const auto& [x, y, colour] : corners()) {
            page.sees(dimensions, x + size / 2, y + size / 2, colour, tolerance);
        }
    }

private:
    struct Corner {
        int x;
        int y;
        int colour;
    };
    static constexpr int size = 32;

    std::vector<Corner> corners() const {
        const int right = _width - size, bottom = _height - size;
        return {
            {0, 0, upperLeft}, {right, 0, upperRight}, {0, bottom, lowerLeft}, {right, bottom, lowerRight}};
    }

    const int _width;
    const int _height;
    std::deque<rc::Whiteboard> _boards;
};

#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <thread>
#include <vector>

#include "platform/desktop/Screen.h"

// Plays a film on the screen again and again, with 30 pictures in a second.
class Film {
public:
    struct Place {
        std::int16_t x, y;
        std::uint16_t width, height;
    };

    // `colourAt` is called with a picture's number, x and y.
    template <typename Colour>
    Film(const Place& place, std::size_t length, const Colour& colourAt) : _pictures(length) {
        auto* const connection = _screen.connection();
        const auto depth = _screen.screen().root_depth;
        const auto context = xcb_generate_id(connection);
        std::vector<std::uint32_t> pixels;
        for (std::size_t picture = 0; picture < length; ++picture) {
            auto& pixmap = _pictures[picture] = xcb_generate_id(connection);
            xcb_create_pixmap(connection, depth, pixmap, _screen.root(), place.width, place.height);
            if (picture == 0) xcb_create_gc(connection, context, pixmap, 0, nullptr);
            // A request has room for so many rows.
            constexpr int rows = 30;
            for (int top = 0; top < place.height; top += rows) {
                pixels.clear();
                for (int y = top; y < top + rows; ++y) {
                    for (int x = 0; x < place.width; ++x) {
                        pixels.push_back(colourAt(static_cast<int>(picture), x, y));
                    }
                }
                xcb_put_image(connection, XCB_IMAGE_FORMAT_Z_PIXMAP, pixmap, context, place.width, rows, 0,
                              static_cast<std::int16_t>(top), 0, depth,
                              static_cast<std::uint32_t>(pixels.size() * 4),
                              reinterpret_cast<const std::uint8_t*>(pixels.data()));
            }
        }
        const std::uint32_t isUnmanaged = 1;
        xcb_create_window(connection, XCB_COPY_FROM_PARENT, _window, _screen.root(), place.x, place.y,
                          place.width, place.height, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT,
                          XCB_CW_OVERRIDE_REDIRECT, &isUnmanaged);
        xcb_map_window(connection, _window);
        _thread = std::thread([this, context, place] {
            auto next = std::chrono::steady_clock::now();
            for (std::size_t i = 0; !_isOver; ++i) {
                xcb_copy_area(_screen.connection(), _pictures[i % _pictures.size()], _window, context, 0, 0,
                              0, 0, place.width, place.height);
                xcb_flush(_screen.connection());
                std::this_thread::sleep_until(next += std::chrono::milliseconds(33));
            }
        });
    }
    ~Film() {
        _isOver = true;
        _thread.join();
    }

private:
    const platform::Screen _screen;
    const xcb_window_t _window = xcb_generate_id(_screen.connection());
    std::vector<xcb_pixmap_t> _pictures;
    std::atomic<bool> _isOver = false;
    std::thread _thread;
};

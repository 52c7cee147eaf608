// Opens a window and never paints it, so that it shows what was on the screen before: HungWindow X Y WIDTH
// HEIGHT

#include <cstdlib>
#include <stdexcept>

#include "platform/desktop/Screen.h"

int main(int count, char** values) try {
    if (count != 5) return 2;
    const auto number = [&](int i) { return std::atoi(values[i]); };
    const platform::Screen screen;
    auto* const connection = screen.connection();
    const auto window = xcb_generate_id(connection);
    // Without a background, and where no window manager puts a frame around it.
    const std::uint32_t isUnmanaged = 1;
    xcb_create_window(connection, XCB_COPY_FROM_PARENT, window, screen.root(),
                      static_cast<std::int16_t>(number(1)), static_cast<std::int16_t>(number(2)),
                      static_cast<std::uint16_t>(number(3)), static_cast<std::uint16_t>(number(4)), 0,
                      XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT, XCB_CW_OVERRIDE_REDIRECT,
                      &isUnmanaged);
    constexpr char name[] = "hung\0Hung";
    xcb_change_property(connection, XCB_PROP_MODE_REPLACE, window, XCB_ATOM_WM_CLASS, XCB_ATOM_STRING, 8,
                        sizeof name, name);
    xcb_map_window(connection, window);
    xcb_flush(connection);
    // Until the screen goes.
    while (const platform::XcbReply<xcb_generic_event_t> event{xcb_wait_for_event(connection)}) {
    }
} catch (const std::runtime_error&) {
    return 1;
}

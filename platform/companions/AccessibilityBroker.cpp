// Prints where programs have changed the screen, and where the mouse pointer is, one line for each: 0 or -9,
// then left, top, right and bottom. The first line is empty and says that the program is ready.
//
// Programs made with Qt or GTK report their changes over AT-SPI, for people who can't see the screen. This is
// a program of its own because the AT-SPI library needs a process's main loop.

#include <atspi/atspi.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <initializer_list>

namespace {

// A program that hangs delays the others only this long.
constexpr int patienceMs = 200;

void tell(int object, int x, int y, int width, int height) {
    std::printf("%d %d %d %d %d\n", object, x, y, x + width, y + height);
}

void onPointer(AtspiEvent* event, void*) {
    tell(-9, event->detail1, event->detail2, 0, 0);
    g_boxed_free(ATSPI_TYPE_EVENT, event);
}

void onEvent(AtspiEvent* event, void*) {
    if (AtspiComponent* const component =
            event->source ? atspi_accessible_get_component_iface(event->source) : nullptr) {
        AtspiRect* const place = atspi_component_get_extents(component, ATSPI_COORD_TYPE_SCREEN, nullptr);
        if (place && place->width > 0 && place->height > 0) {
            tell(0, place->x, place->y, place->width, place->height);
        }
        g_free(place);
        g_object_unref(component);
    }
    g_boxed_free(ATSPI_TYPE_EVENT, event);
}

} // namespace

int main() {
    const char* const address = std::getenv("DBUS_SESSION_BUS_ADDRESS");
    if (!address || !*address) return EXIT_FAILURE;
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    if (atspi_init() != 0) return EXIT_FAILURE;
    atspi_set_timeout(patienceMs, patienceMs);
    AtspiEventListener* const listener = atspi_event_listener_new(onEvent, nullptr, nullptr);
    for (const char* const kind : {"object:", "window:"}) {
        if (!atspi_event_listener_register(listener, kind, nullptr)) return EXIT_FAILURE;
    }
    AtspiEventListener* const pointer = atspi_event_listener_new(onPointer, nullptr, nullptr);
    atspi_event_listener_register(pointer, "mouse:abs", nullptr);
    std::puts("");
    // Ends when the caller closes the input.
    GIOChannel* const input = g_io_channel_unix_new(STDIN_FILENO);
    g_io_add_watch(
        input, static_cast<GIOCondition>(G_IO_IN | G_IO_HUP | G_IO_ERR),
        [](GIOChannel*, GIOCondition, void*) -> gboolean { std::_Exit(EXIT_SUCCESS); }, nullptr);
    atspi_event_main();
}

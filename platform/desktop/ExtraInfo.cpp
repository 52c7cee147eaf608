#include "platform/desktop/ExtraInfo.h"

#include <xcb/xinput.h>

#include <algorithm>

#include "platform/desktop/InputDevices.h"
#include "winuser.h"

namespace {

// Nobody else sends one of this type, and so none has to be made known.
constexpr xcb_atom_t type = XCB_ATOM_CARDINAL;
constexpr std::uint8_t bits = 32;

bool isInput(int type) {
    return type >= XCB_KEY_PRESS && type <= XCB_MOTION_NOTIFY;
}

// Anybody can send such a message. But no program plays the customer's own mouse, and that says itself what
// comes from it.
bool isFromCustomersMouse(const xcb_ge_generic_event_t& event) {
    const auto source = reinterpret_cast<const xcb_input_button_press_event_t&>(event).sourceid;
    const auto devices = platform::inputDevices(platform::ownScreen());
    return std::any_of(devices.begin(), devices.end(),
                       [&](const auto& device) { return !device.isPlayed && device.id == source; });
}

} // namespace

void platform::sendExtraInfo(const Screen& screen, ULONG_PTR extraInfo) {
    xcb_client_message_event_t event{};
    event.response_type = XCB_CLIENT_MESSAGE;
    event.format = bits;
    event.window = screen.root();
    event.type = type;
    event.data.data32[0] = static_cast<std::uint32_t>(extraInfo);
    xcb_send_event(screen.connection(), 0, screen.root(), XCB_EVENT_MASK_PROPERTY_CHANGE,
                   reinterpret_cast<const char*>(&event));
}

LPARAM GetMessageExtraInfo(const void* message) {
    static thread_local LPARAM extraInfo = 0;
    const auto& event = *static_cast<const xcb_generic_event_t*>(message);
    const int kind = event.response_type & 0x7F;
    if (kind == XCB_CLIENT_MESSAGE) {
        const auto& told = reinterpret_cast<const xcb_client_message_event_t&>(event);
        if (told.type == type && told.format == bits) extraInfo = told.data.data32[0];
    }
    if (!extraInfo) return 0;
    if (kind != XCB_GE_GENERIC) return isInput(kind) ? extraInfo : 0;
    // What comes by the extension counts alike.
    const auto& input = reinterpret_cast<const xcb_ge_generic_event_t&>(event);
    return isInput(input.event_type) && !isFromCustomersMouse(input) ? extraInfo : 0;
}

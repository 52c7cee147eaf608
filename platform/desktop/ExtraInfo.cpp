#include "platform/desktop/ExtraInfo.h"

#include <xcb/xinput.h>

#include "winuser.h"

namespace {

// Nobody else sends one of this type, and so none has to be made known.
constexpr xcb_atom_t type = XCB_ATOM_CARDINAL;
constexpr std::uint8_t bits = 32;

bool isInput(int type) {
    return type >= XCB_KEY_PRESS && type <= XCB_MOTION_NOTIFY;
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
    // What comes by the extension counts alike.
    const bool isMeant = isInput(
        kind == XCB_GE_GENERIC ? reinterpret_cast<const xcb_ge_generic_event_t&>(event).event_type : kind);
    return isMeant ? extraInfo : 0;
}

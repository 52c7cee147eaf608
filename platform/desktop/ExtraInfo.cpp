#include "platform/desktop/ExtraInfo.h"

#include <xcb/xinput.h>

#include <algorithm>
#include <chrono>
#include <deque>
#include <optional>

#include "platform/desktop/InputDevices.h"
#include "winuser.h"

namespace {

// Only this program sends messages of this type, so it needs no name of its own.
constexpr xcb_atom_t type = XCB_ATOM_CARDINAL;
constexpr std::uint8_t bits = 32;

// A period of injected input with this extra information, in the X server's time.
struct Played {
    bool has(std::uint32_t time) const {
        // The X server's time starts again at 0 after some weeks.
        return static_cast<std::int32_t>(time - begin) >= 0 &&
               (!end || static_cast<std::int32_t>(*end - time) >= 0);
    }

    LPARAM extraInfo = 0;
    std::uint32_t begin = 0;
    std::optional<std::uint32_t> end;
};

// The time as the X server counts it.
std::uint32_t now() {
    using namespace std::chrono;
    return static_cast<std::uint32_t>(
        duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

void heed(std::deque<Played>& played, const xcb_client_message_event_t& told) {
    // Window managers may delay a click for a moment, but never this long.
    constexpr std::size_t most = 100;
    const auto extraInfo = told.data.data32[0], time = told.data.data32[1];
    if (!played.empty() && !played.back().end) played.back().end = time;
    if (extraInfo) played.push_back({static_cast<LPARAM>(extraInfo), time - 1, {}});
    if (played.size() > most) played.pop_front();
}

bool isInput(int type) {
    return type >= XCB_KEY_PRESS && type <= XCB_MOTION_NOTIFY;
}

// Any program can send such a message. But no program can inject input of the customer's own mouse, and the
// event names its device.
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
    event.data.data32[1] = now();
    xcb_send_event(screen.connection(), 0, screen.root(), XCB_EVENT_MASK_PROPERTY_CHANGE,
                   reinterpret_cast<const char*>(&event));
}

LPARAM GetMessageExtraInfo(const void* message) {
    static thread_local std::deque<Played> played;
    const auto& event = *static_cast<const xcb_generic_event_t*>(message);
    const int kind = event.response_type & 0x7F;
    if (kind == XCB_CLIENT_MESSAGE) {
        const auto& told = reinterpret_cast<const xcb_client_message_event_t&>(event);
        if (told.type == type && told.format == bits) heed(played, told);
        return 0;
    }
    // Input events of the extension count in the same way.
    const auto& input = reinterpret_cast<const xcb_ge_generic_event_t&>(event);
    const bool isExtension = kind == XCB_GE_GENERIC;
    if (!isInput(isExtension ? input.event_type : kind)) return 0;
    const auto time = isExtension ? reinterpret_cast<const xcb_input_button_press_event_t&>(event).time
                                  : reinterpret_cast<const xcb_button_press_event_t&>(event).time;
    const auto found =
        std::find_if(played.rbegin(), played.rend(), [&](const Played& one) { return one.has(time); });
    if (found == played.rend() || (isExtension && isFromCustomersMouse(input))) return 0;
    return found->extraInfo;
}

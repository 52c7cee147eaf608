// A module that the client loads to learn when the customer has last used mouse or keyboard.
//
// Input from programs comes from the X server's test devices. All other input is the customer's. An on-screen
// keyboard counts as a program.

#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>
#include <xcb/xinput.h>

#include <algorithm>
#include <atomic>
#include <memory>
#include <stdexcept>
#include <thread>
#include <vector>

#include "platform/desktop/InputDevices.h"
#include "sysinfoapi.h"

using platform::XcbReply;

namespace {

// Moving the mouse causes a thousand events a second. Only the last one matters.
constexpr int restMs = 100;

std::atomic<std::uint64_t> lastTick = 0;

class Watch {
public:
    // Throws std::runtime_error when input can't be watched.
    Watch();
    ~Watch();

    // If this process dies, the X server releases the devices.
    void block(bool isKeyboard, bool isBlocked) const;

private:
    std::vector<xcb_keycode_t> lockKeys() const;
    void run() const;
    bool isCustomers(const xcb_generic_event_t& event) const;

    const platform::Screen _screen;
    const std::vector<platform::InputDevice> _devices = platform::inputDevices(_screen);
    // The client presses lock keys on the customer's own keyboard, so they don't count.
    const std::vector<xcb_keycode_t> _lockKeys = lockKeys();
    const int _stop = eventfd(0, EFD_CLOEXEC);
    std::thread _thread;
};

Watch::Watch() {
    if (_devices.empty()) throw std::runtime_error("nobody tells what the customer does");
    const struct {
        xcb_input_event_mask_t head;
        std::uint32_t mask;
    } wanted{{XCB_INPUT_DEVICE_ALL_MASTER, 1},
             XCB_INPUT_XI_EVENT_MASK_RAW_KEY_PRESS | XCB_INPUT_XI_EVENT_MASK_RAW_KEY_RELEASE |
                 XCB_INPUT_XI_EVENT_MASK_RAW_BUTTON_PRESS | XCB_INPUT_XI_EVENT_MASK_RAW_BUTTON_RELEASE |
                 XCB_INPUT_XI_EVENT_MASK_RAW_MOTION | XCB_INPUT_XI_EVENT_MASK_RAW_TOUCH_BEGIN |
                 XCB_INPUT_XI_EVENT_MASK_RAW_TOUCH_UPDATE};
    xcb_input_xi_select_events(_screen.connection(), _screen.root(), 1, &wanted.head);
    xcb_flush(_screen.connection());
    _thread = std::thread([this] { run(); });
}

Watch::~Watch() {
    eventfd_write(_stop, 1);
    _thread.join();
    close(_stop);
}

std::vector<xcb_keycode_t> Watch::lockKeys() const {
    const XcbReply<xcb_get_modifier_mapping_reply_t> reply(xcb_get_modifier_mapping_reply(
        _screen.connection(), xcb_get_modifier_mapping(_screen.connection()), nullptr));
    if (!reply) return {};
    const auto* const codes =
        xcb_get_modifier_mapping_keycodes(reply.get()) + XCB_MAP_INDEX_LOCK * reply->keycodes_per_modifier;
    return {codes, codes + reply->keycodes_per_modifier};
}

bool Watch::isCustomers(const xcb_generic_event_t& event) const {
    if ((event.response_type & 0x7F) != XCB_GE_GENERIC) return false;
    // All these events begin with the same members.
    const auto& input = reinterpret_cast<const xcb_input_raw_key_press_event_t&>(event);
    const bool isKey =
        input.event_type == XCB_INPUT_RAW_KEY_PRESS || input.event_type == XCB_INPUT_RAW_KEY_RELEASE;
    const auto code = static_cast<xcb_keycode_t>(input.detail);
    if (isKey && std::find(_lockKeys.begin(), _lockKeys.end(), code) != _lockKeys.end()) return false;
    return std::none_of(_devices.begin(), _devices.end(),
                        [&](const auto& device) { return device.isPlayed && device.id == input.sourceid; });
}

void Watch::run() const {
    pollfd sources[] = {{xcb_get_file_descriptor(_screen.connection()), POLLIN, 0}, {_stop, POLLIN, 0}};
    while (_screen.isAlive()) {
        bool isTouched = false;
        while (const XcbReply<xcb_generic_event_t> event{xcb_poll_for_event(_screen.connection())}) {
            isTouched = isTouched || isCustomers(*event);
        }
        if (isTouched) lastTick = GetTickCount64();
        if (isTouched)
            poll(sources + 1, 1, restMs);
        else
            poll(sources, 2, -1);
        if (sources[1].revents) return;
    }
}

void Watch::block(bool isKeyboard, bool isBlocked) const {
    auto* const connection = _screen.connection();
    for (const auto& [id, isOneOfThem, isPlayed] : _devices) {
        if (isPlayed || isOneOfThem != isKeyboard) continue;
        if (isBlocked) {
            XcbReply<xcb_input_xi_grab_device_reply_t>(xcb_input_xi_grab_device_reply(
                connection,
                xcb_input_xi_grab_device(connection, _screen.root(), XCB_CURRENT_TIME, XCB_NONE, id,
                                         XCB_INPUT_GRAB_MODE_22_ASYNC, XCB_INPUT_GRAB_MODE_22_ASYNC, 0, 0,
                                         nullptr),
                nullptr));
        } else {
            xcb_input_xi_ungrab_device(connection, XCB_CURRENT_TIME, id);
        }
    }
    xcb_flush(connection);
}

std::unique_ptr<Watch> watch;

} // namespace

extern "C" {

[[gnu::visibility("default")]] void Init(void*) {
    try {
        watch = std::make_unique<Watch>();
    } catch (const std::runtime_error&) {
        // Without a screen there is no input.
    }
}

[[gnu::visibility("default")]] void Cleanup() {
    watch = nullptr;
}

[[gnu::visibility("default")]] std::uint64_t GetLastLocalTick() {
    return lastTick;
}

[[gnu::visibility("default")]] void EnableLocalKeyboardInput(BOOL isEnabled) {
    if (watch) watch->block(true, !isEnabled);
}

[[gnu::visibility("default")]] void EnableLocalMouseInput(BOOL isEnabled) {
    if (watch) watch->block(false, !isEnabled);
}
}

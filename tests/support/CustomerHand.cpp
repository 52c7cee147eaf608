#include "support/CustomerHand.h"

#include <xcb/xcbext.h>
#include <xcb/xinput.h>
#include <xcb/xtest.h>

#include <stdexcept>

CustomerHand::CustomerHand()
    : _firstEvent(xcb_get_extension_data(_screen.connection(), &xcb_input_id)->first_event) {
    for (const auto& [id, isKeyboard, isPlayed] : platform::inputDevices(_screen)) {
        if (!isPlayed) (isKeyboard ? _keyboard : _mouse) = id;
    }
    if (!_keyboard || !_mouse) throw std::runtime_error("the customer has no mouse or no keyboard");
}

void CustomerHand::fake(int type, std::uint8_t detail, std::uint8_t device) const {
    xcb_test_fake_input(_screen.connection(), static_cast<std::uint8_t>(_firstEvent + type), detail,
                        XCB_CURRENT_TIME, XCB_NONE, 0, 0, device);
    finish();
}

void CustomerHand::finish() const {
    platform::XcbReply<xcb_get_input_focus_reply_t>(
        xcb_get_input_focus_reply(_screen.connection(), xcb_get_input_focus(_screen.connection()), nullptr));
}

void CustomerHand::press(xcb_keycode_t key) const {
    fake(XCB_INPUT_DEVICE_KEY_PRESS, key, _keyboard);
}

void CustomerHand::release(xcb_keycode_t key) const {
    fake(XCB_INPUT_DEVICE_KEY_RELEASE, key, _keyboard);
}

void CustomerHand::tap(xcb_keycode_t key) const {
    press(key);
    release(key);
}

void CustomerHand::click() const {
    fake(XCB_INPUT_DEVICE_BUTTON_PRESS, 1, _mouse);
    fake(XCB_INPUT_DEVICE_BUTTON_RELEASE, 1, _mouse);
}

// XCB has no function for this request, so write its bytes here.
void CustomerHand::moveMouse(int x, int y) const {
    struct {
        xcb_test_fake_input_request_t request;
        xcb_input_device_valuator_event_t valuators;
    } move{};
    constexpr std::uint8_t isRelative = 1;
    move.request.type = static_cast<std::uint8_t>(_firstEvent + XCB_INPUT_DEVICE_MOTION_NOTIFY);
    move.request.detail = isRelative;
    move.request.deviceid = _mouse;
    move.valuators.response_type = static_cast<std::uint8_t>(_firstEvent + XCB_INPUT_DEVICE_VALUATOR);
    move.valuators.device_id = _mouse;
    move.valuators.num_valuators = 2;
    move.valuators.valuators[0] = x;
    move.valuators.valuators[1] = y;
    // XCB uses the first two parts itself.
    iovec parts[4]{};
    parts[2] = {&move, sizeof move};
    const xcb_protocol_request_t request{1, &xcb_test_id, XCB_TEST_FAKE_INPUT, 1};
    xcb_send_request(_screen.connection(), 0, parts + 2, &request);
    finish();
}

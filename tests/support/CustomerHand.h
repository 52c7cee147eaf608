#pragma once

#include "platform/desktop/InputDevices.h"

// The customer at their own mouse and keyboard. What xdotool does counts as a technician's.
class CustomerHand {
public:
    CustomerHand();

    // By the X server's number for the key.
    void press(xcb_keycode_t key) const;
    void release(xcb_keycode_t key) const;
    void tap(xcb_keycode_t key) const;
    void click() const;
    // By so many pixels.
    void moveMouse(int x, int y) const;

private:
    void fake(int type, std::uint8_t detail, std::uint8_t device) const;
    void finish() const;

    const platform::Screen _screen;
    std::uint8_t _firstEvent;
    std::uint8_t _keyboard = 0;
    std::uint8_t _mouse = 0;
};

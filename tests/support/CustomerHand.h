#pragma once

#include "platform/desktop/InputDevices.h"

// Plays the customer's own mouse and keyboard. For the client, events of xdotool are the technician's.
class CustomerHand {
public:
    CustomerHand();

    // The keys have the numbers of the X server.
    void press(xcb_keycode_t key) const;
    void release(xcb_keycode_t key) const;
    void tap(xcb_keycode_t key) const;
    void click() const;
    // Moves the mouse by this number of pixels.
    void moveMouse(int x, int y) const;

private:
    void fake(int type, std::uint8_t detail, std::uint8_t device) const;
    void finish() const;

    const platform::Screen _screen;
    std::uint8_t _firstEvent;
    std::uint8_t _keyboard = 0;
    std::uint8_t _mouse = 0;
};

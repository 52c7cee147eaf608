#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <optional>

#include "platform/desktop/Screen.h"

namespace platform {

using KeyCodes = std::bitset<256>;

// The changes that a process has made to the keyboard for injected input. They are stored in a property of
// the root window. If the process is killed, the next process that opens a window reads them and restores the
// keyboard. Held keys and buttons need no entry: only injected input uses their devices.
struct InputNote {
    // As a number, see ProcessKey.
    std::int64_t process = 0;
    // Whether held keys repeat. This is switched off for injected keys.
    bool isRepeating = false;
    // The free keys that have got a character.
    KeyCodes lent;
    // The keyboard on which Caps Lock was switched off, and its key there. 0 for none.
    std::uint8_t capsLockDevice = 0;
    xcb_keycode_t capsLock = 0;

    void write(const Screen& screen) const;
    static void remove(const Screen& screen);
};

// Each sends one request without waiting for an answer.
void fakeKey(const Screen& screen, xcb_keycode_t code, bool isDown);
// Presses and releases a key on the user's own keyboard.
void tapKey(const Screen& screen, std::uint8_t device, xcb_keycode_t code);
void setSymbol(const Screen& screen, xcb_keycode_t code, xcb_keysym_t symbol);

// Whether held keys repeat on a keyboard, or on all keyboards with anyKeyboard.
constexpr std::uint16_t anyKeyboard = 0x100;
bool isRepeating(const Screen& screen, std::uint16_t keyboard);
void setRepeating(const Screen& screen, std::uint16_t keyboard, bool isRepeating);

// Restores the keyboard after a process that has died.
void restoreKeyboardAfterDeadProcess();

} // namespace platform

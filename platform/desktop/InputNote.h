#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <optional>

#include "platform/desktop/Screen.h"

namespace platform {

using KeyCodes = std::bitset<256>;

// What a process that plays keys has changed at the X server and has to put right again. It stands in a
// property of the root window, which outlives the process: if that is killed, the next one that opens a
// window puts it right. Keys and buttons that are down need no note, for the devices that are played are
// nobody else's.
struct InputNote {
    // As a number, see ProcessKey.
    std::int64_t process = 0;
    // Keys repeat when they are held. That is off for those that are played.
    bool isRepeating = false;
    // Had no meaning, and write a character now.
    KeyCodes lent;
    // Where Caps Lock was switched off, and its key there; 0 for nowhere.
    std::uint8_t capsLockDevice = 0;
    xcb_keycode_t capsLock = 0;

    void write(const Screen& screen) const;
    static void remove(const Screen& screen);
};

// One request for each; nothing waits for an answer.
void fakeKey(const Screen& screen, xcb_keycode_t code, bool isDown);
// On the user's own keyboard.
void tapKey(const Screen& screen, std::uint8_t device, xcb_keycode_t code);
void setSymbol(const Screen& screen, xcb_keycode_t code, xcb_keysym_t symbol);

// Whether held keys repeat on a keyboard, or on all when it is anyKeyboard.
constexpr std::uint16_t anyKeyboard = 0x100;
bool isRepeating(const Screen& screen, std::uint16_t keyboard);
void setRepeating(const Screen& screen, std::uint16_t keyboard, bool isRepeating);

// Puts right what a process has left that is dead.
void undoInputOfTheDead();

} // namespace platform

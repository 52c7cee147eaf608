#pragma once

#include "windef.h"

// The place of a key: its PC scan code, with 0xE000 for the keys that came later. None with a low byte of 0.
using QDMKeyCode = DWORD;

namespace keycodes {
constexpr QDMKeyCode extended = 0xE000;
constexpr QDMKeyCode pause = 0x45, printScreen = 0xE037;
constexpr QDMKeyCode numLock = 0xE045, capsLock = 0x3A, scrollLock = 0x46;
constexpr QDMKeyCode rightShift = 0x36;
} // namespace keycodes

inline bool isValid(QDMKeyCode code) {
    return (code & 0xFF) != 0;
}

// The modifier keys that are held, a bit each.
using QDMModifiers = BYTE;

namespace modifiers {
constexpr QDMModifiers leftAlt = 1, leftShift = 2, leftCtrl = 4, rightAlt = 8, rightShift = 16,
                       rightCtrl = 32, leftWindows = 64, rightWindows = 128;
constexpr QDMModifiers anyAlt = leftAlt | rightAlt, anyCtrl = leftCtrl | rightCtrl,
                       anyShift = leftShift | rightShift, anyWindows = leftWindows | rightWindows;

struct Key {
    QDMModifiers bit;
    QDMKeyCode code;
};
// In the order in which they are pressed.
constexpr Key keys[] = {{leftAlt, 0x38},       {rightAlt, 0xE038},    {leftCtrl, 0x1D},
                        {rightCtrl, 0xE01D},   {leftShift, 0x2A},     {rightShift, keycodes::rightShift},
                        {leftWindows, 0xE05B}, {rightWindows, 0xE05C}};
} // namespace modifiers

// One stroke of the technician's, as it arrives.
struct QDMKeyboardPacket {
    // Bit 0: it goes down. Bits 1 and 2 say what `key` is: see CQDMKbHost. Bits 16 and 17: the mode.
    int action = 0;
    int key = 0;
    // What it writes; 0 for nothing.
    int character = 0;
    // What the technician holds. 0 for a character makes it a shortcut, if anything is held here.
    int modifier = 0;

    bool isRelease() const { return !(action & 1); }
};

struct QDMKeyEvent {
    DWORD virtualKey = 0;
    QDMKeyCode code = 0;
    bool isDown = false;
    QDMModifiers modifiers = 0;
};

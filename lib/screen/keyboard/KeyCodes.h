#pragma once

#include "windef.h"

// A key by its place on the keyboard: the PC scan code, plus 0xE000 for extended keys. Invalid when the low
// byte is 0.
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

// The held modifier keys, one bit for each.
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

// A key event from the technician, as it is received.
struct QDMKeyboardPacket {
    // Bit 0: the key goes down. Bits 1 and 2: the meaning of `key`, see CQDMKbHost. Bits 16 and 17: the mode.
    int action = 0;
    int key = 0;
    // The character that the key writes, or 0.
    int character = 0;
    // The modifiers that the technician holds. With 0 and a held modifier here, a character becomes a
    // shortcut.
    int modifier = 0;

    bool isRelease() const { return !(action & 1); }
};

struct QDMKeyEvent {
    DWORD virtualKey = 0;
    QDMKeyCode code = 0;
    bool isDown = false;
    QDMModifiers modifiers = 0;
};

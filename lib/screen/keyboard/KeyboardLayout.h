#pragma once

#include <optional>

#include "screen/keyboard/KeyCodes.h"
#include "windows.h"

// The characters of the customer's keys, in the layout at the time of construction.
class QDMKeyboardLayout {
public:
    QDMKeyboardLayout() : _layout(GetKeyboardLayout(0)) {}

    // Returns an invalid code when there is no such key.
    QDMKeyCode keyCode(DWORD virtualKey) const;
    DWORD virtualKey(QDMKeyCode code) const;

    struct Combination {
        QDMKeyCode code;
        QDMModifiers modifiers;
    };
    // Finds the keys for a character. With `isVerified`, they must write it in the present state of Caps
    // Lock.
    std::optional<Combination> find(char32_t character, bool isVerified) const;

    // The character that a key writes with these modifiers. 0 for a shortcut, or when the key writes nothing.
    char32_t translate(QDMKeyCode code, QDMModifiers held) const;

private:
    const HKL _layout;
};

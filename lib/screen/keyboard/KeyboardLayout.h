#pragma once

#include <optional>

#include "screen/keyboard/KeyCodes.h"
#include "windows.h"

// What the keys of the customer write, in the layout that was chosen when the object was made.
class QDMKeyboardLayout {
public:
    QDMKeyboardLayout() : _layout(GetKeyboardLayout(0)) {}

    // Invalid when there is no such key.
    QDMKeyCode keyCode(DWORD virtualKey) const;
    DWORD virtualKey(QDMKeyCode code) const;

    struct Combination {
        QDMKeyCode code;
        QDMModifiers modifiers;
    };
    // The keys that write a character. Verified, they do so with Caps Lock as it is now.
    std::optional<Combination> find(char32_t character, bool isVerified) const;

    // The character that a key writes while others are held; 0 for none, and for a shortcut.
    char32_t translate(QDMKeyCode code, QDMModifiers held) const;

private:
    const HKL _layout;
};

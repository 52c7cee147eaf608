#include "screen/keyboard/KeyboardLayout.h"

#include <algorithm>
#include <iterator>

namespace {

// Windows does not mark the scan codes of these keys as extended.
bool isExtended(DWORD virtualKey) {
    constexpr DWORD others[] = {45, 46, 91, 92, 93, 111};
    return (virtualKey >= 33 && virtualKey <= 40) ||
           std::find(std::begin(others), std::end(others), virtualKey) != std::end(others);
}

} // namespace

QDMKeyCode QDMKeyboardLayout::keyCode(DWORD virtualKey) const {
    if (virtualKey == VK_PAUSE) return keycodes::pause;
    if (virtualKey == VK_SNAPSHOT) return keycodes::printScreen;
    if (virtualKey == VK_NUMLOCK) return keycodes::numLock;
    auto code = MapVirtualKeyExW(virtualKey, MAPVK_VK_TO_VSC_EX, _layout);
    if (!code) code = MapVirtualKeyExW(virtualKey, MAPVK_VK_TO_VSC, _layout);
    return isValid(code) && isExtended(virtualKey) ? keycodes::extended | (code & 0xFF) : code;
}

DWORD QDMKeyboardLayout::virtualKey(QDMKeyCode code) const {
    if (!isValid(code)) return 0;
    if (code == keycodes::pause) return VK_PAUSE;
    if (code == keycodes::numLock) return VK_NUMLOCK;
    return MapVirtualKeyExW(code, MAPVK_VSC_TO_VK_EX, _layout);
}

std::optional<QDMKeyboardLayout::Combination> QDMKeyboardLayout::find(char32_t character,
                                                                      bool isVerified) const {
    constexpr int shift = 1, ctrl = 2, alt = 4;
    const auto found = static_cast<WORD>(VkKeyScanExW(static_cast<WCHAR>(character), _layout));
    if (found == 0x0101 || found == 0xFFFF) return {};
    const auto code = keyCode(found & 0xFF);
    if (!isValid(code)) return {};

    const auto modifiersFor = [](int held) {
        const int altKey = !(held & alt) ? 0 : held & ctrl ? modifiers::rightAlt : modifiers::leftAlt;
        return static_cast<QDMModifiers>(altKey | (held & shift ? modifiers::leftShift : 0) |
                                         (held & ctrl ? modifiers::leftCtrl : 0));
    };
    const int held = found >> 8;
    // Caps Lock reverses the effect of Shift.
    for (const int candidate : {held, held ^ shift}) {
        const Combination combination{code, modifiersFor(candidate)};
        if (!isVerified || translate(code, combination.modifiers) == character) return combination;
    }
    return {};
}

char32_t QDMKeyboardLayout::translate(QDMKeyCode code, QDMModifiers held) const {
    const bool isAlt = held & modifiers::anyAlt, isCtrl = held & modifiers::anyCtrl;
    if (isAlt != isCtrl || held & modifiers::anyWindows) return 0;
    BYTE current[256], states[256] = {};
    if (GetKeyboardState(current)) states[VK_CAPITAL] = current[VK_CAPITAL] & 1;
    constexpr BYTE isDown = 0x80;
    if (held & modifiers::anyShift) states[VK_SHIFT] = isDown;
    if (isCtrl) states[VK_CONTROL] = isDown;
    if (isAlt) states[VK_MENU] = isDown;
    WCHAR text[4];
    const int length = ToUnicodeEx(virtualKey(code), code, states, text, std::size(text), 0, _layout);
    return length > 0 ? static_cast<char32_t>(text[0]) : 0;
}

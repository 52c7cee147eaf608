#include "screen/keyboard/KeyboardInjector.h"

#include "screen/input/Marker.h"

namespace {

bool send(DWORD virtualKey, DWORD scanCode, DWORD flags, bool isDown) {
    INPUT input{};
    input.type = INPUT_KEYBOARD;
    input.ki.wVk = static_cast<WORD>(virtualKey);
    input.ki.wScan = static_cast<WORD>(scanCode);
    input.ki.dwFlags = flags | (isDown ? 0 : KEYEVENTF_KEYUP);
    input.ki.dwExtraInfo = injectionMarker;
    return SendInput(1, &input, sizeof input) == 1;
}

DWORD extendedFlag(QDMKeyCode code) {
    return code & keycodes::extended ? KEYEVENTF_EXTENDEDKEY : 0;
}

} // namespace

bool CQDMKbWinInjector::InjectKey(QDMKeyCode code, bool isDown, QDMModifiers) {
    // The scan codes of these keys alone mean other keys.
    if (code == keycodes::rightShift) return send(VK_RSHIFT, code, 0, isDown);
    if (code == keycodes::pause) return send(VK_PAUSE, code, 0, isDown);
    if (code == keycodes::numLock) return send(VK_NUMLOCK, code, 0, isDown);
    return send(0, code, KEYEVENTF_SCANCODE | extendedFlag(code), isDown);
}

bool CQDMKbWinInjector::InjectVirtualKey(DWORD virtualKey, bool isDown, QDMModifiers) {
    const auto code = QDMKeyboardLayout().keyCode(virtualKey);
    return send(virtualKey, code, extendedFlag(code), isDown);
}

bool CQDMKbWinInjector::InjectChar(char16_t unit, bool isDown, QDMModifiers) {
    return send(0, unit, KEYEVENTF_UNICODE, isDown);
}

QDMModifiers CQDMKbWinInjector::ReadModifiers() {
    struct Held {
        int key;
        int eitherSide;
        QDMModifiers bit;
    };
    static constexpr Held known[] = {
        {VK_LMENU, VK_MENU, modifiers::leftAlt},        {VK_RMENU, VK_RMENU, modifiers::rightAlt},
        {VK_LCONTROL, VK_CONTROL, modifiers::leftCtrl}, {VK_RCONTROL, VK_RCONTROL, modifiers::rightCtrl},
        {VK_LSHIFT, VK_SHIFT, modifiers::leftShift},    {VK_RSHIFT, VK_RSHIFT, modifiers::rightShift},
        {VK_LWIN, VK_LWIN, modifiers::leftWindows},     {VK_RWIN, VK_RWIN, modifiers::rightWindows}};
    BYTE states[256];
    if (!GetKeyboardState(states)) return 0;
    int held = 0;
    for (const auto& [key, eitherSide, bit] : known) {
        if ((states[key] | states[eitherSide]) & 0x80) held |= bit;
    }
    return static_cast<QDMModifiers>(held);
}

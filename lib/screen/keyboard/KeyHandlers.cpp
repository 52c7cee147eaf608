#include "screen/keyboard/KeyHandlers.h"

#include "screen/keyboard/TransportKeys.h"
#include "screen/runtime/Log.h"

bool CQDMKbHostScancodeHandler::HandleTransportKey(int key, bool isDown) {
    if (key == transportkeys::none) {
        QDMLog(QDMLogLevel::Warning, "", "HostScancodeHandler", "Invalid transfercode %u",
               static_cast<unsigned>(key));
        return false;
    }
    return _sender.SendKey(transportkeys::keyCode(key), isDown);
}

bool CQDMKbHostUnicodeHandler::HandleTransportChar(int key, char32_t character, int modifier, bool isDown,
                                                   int mode) {
    constexpr int withoutLocks = 3;
    if (!character) {
        const bool isLock = key == transportkeys::numLock || key == transportkeys::scrollLock;
        if (mode == withoutLocks && isLock) key = transportkeys::none;
        if (key == transportkeys::rightAlt) key = transportkeys::leftAlt;
        return HandleTransportKey(key, isDown);
    }
    // A character without a key gets a number of its own.
    const int stroke = key > 0 ? key : -static_cast<int>(character);
    if (!isDown) {
        release(stroke);
    } else if (modifier == 0 && _state.modifiers() & ~modifiers::anyShift) {
        useShortcut(stroke, character);
    } else {
        type(stroke, character, key == transportkeys::none);
    }
    return true;
}

void CQDMKbHostUnicodeHandler::press(int key, QDMKeyCode code) {
    _sender.SendKey(code, true);
    _strokes[key] = {code, 0};
}

void CQDMKbHostUnicodeHandler::type(int key, char32_t character, bool keepsModifiers) {
    const auto held = _state.modifiers();
    // Caps Lock has no effect on a shortcut.
    const bool isShortcut = keepsModifiers && held & ~modifiers::anyShift;
    const auto found = QDMKeyboardLayout().find(character, !isShortcut);
    int wanted = held;
    if (found) {
        wanted = found->modifiers;
        if (wanted & modifiers::anyShift && held & modifiers::anyShift) {
            wanted = (wanted & ~modifiers::anyShift) | (held & modifiers::anyShift);
        }
        // Shift selects a character on a key. The customer's layout may need another state of Shift than the
        // technician's.
        if (keepsModifiers) wanted |= held & ~modifiers::anyShift;
    } else if (held & modifiers::anyAlt && !(held & modifiers::anyCtrl)) {
        // With Alt alone, the character would be a shortcut.
        wanted |= modifiers::leftCtrl;
    }
    const auto known = _strokes.find(key);
    const bool isRepeated = known != _strokes.end() && known->second.code == (found ? found->code : 0);
    if (known != _strokes.end() && !isRepeated) release(key);

    _sender.SetModifiers(static_cast<QDMModifiers>(wanted));
    if (found) {
        press(key, found->code);
    } else {
        _sender.SendChar(character, true);
        _strokes[key] = {0, character};
    }
    _sender.SetModifiers(held);
}

void CQDMKbHostUnicodeHandler::release(int key) {
    const auto stroke = _strokes.find(key);
    if (stroke == _strokes.end()) return;
    const auto [code, character] = stroke->second;
    if (code) {
        _sender.SendKey(code, false);
    } else {
        _sender.SendChar(character, false);
    }
    _strokes.erase(stroke);
}

void CQDMKbHostUnicodeHandler::ReleaseAll() {
    while (!_strokes.empty()) release(_strokes.begin()->first);
    _sender.ReleaseAll();
}

void CQDMKbHostUnicodeHandler::useShortcut(int key, char32_t character) {
    const QDMKeyboardLayout layout;
    const auto found = layout.find(character, true);
    const auto code = found && !found->modifiers ? found->code : key > 0 ? transportkeys::keyCode(key) : 0;
    // A key that writes a character with these modifiers is no shortcut.
    if (isValid(code) && !layout.translate(code, _state.modifiers())) press(key, code);
}

void CQDMKbHostLegacyHandler::HandleVirtualKey(DWORD key, char32_t character, bool isDown) {
    if (_isRaw) {
        _sender.SendKey(key >> 16, isDown);
        return;
    }
    if (key == VK_SHIFT) key = VK_LSHIFT;
    if (key == VK_CONTROL) key = VK_LCONTROL;
    if (key == VK_MENU) key = VK_LMENU;
    constexpr DWORD clear = 12, enter = 13, deleteKey = 46, firstKeypad = 96, lastKeypad = 111;
    constexpr char32_t interrupt = 3, escape = 27;
    const bool isKeyItself =
        key == clear || key == enter || key == deleteKey || (key >= firstKeypad && key <= lastKeypad);
    const bool isTyped =
        character && character != 0xFFFF && !isKeyItself && character != interrupt && character != escape;
    // Transport keys have a number range of their own.
    const int stroke = static_cast<int>(key + 0x10000);
    if (isTyped && isDown) {
        type(stroke, character, true);
    } else if (isTyped) {
        release(stroke);
    } else {
        _sender.SendVirtualKey(key, isDown);
    }
}

#include "screen/keyboard/KeyboardSender.h"

#include "screen/runtime/Log.h"
#include "text/Text.h"

bool CQDMKbState::IsPressed(QDMKeyCode code) const {
    return _pressed.count(code) > 0;
}

void CQDMKbState::SetPressed(QDMKeyCode code, bool isDown) {
    for (const auto& key : modifiers::keys) {
        if (key.code != code) continue;
        _modifiers = static_cast<QDMModifiers>(isDown ? _modifiers | key.bit : _modifiers & ~key.bit);
    }
    if (isDown) {
        _pressed.insert(code);
    } else {
        _pressed.erase(code);
    }
}

bool CQDMKbKeyboardKeyFilter::IsFiltered(const CQDMKbState& state, QDMKeyCode code, bool isDown) {
    const bool isLock =
        code == keycodes::numLock || code == keycodes::capsLock || code == keycodes::scrollLock;
    return !isValid(code) || (isLock && isDown && state.IsPressed(code));
}

bool CQDMKbSender::hasInjector() const {
    if (!_injector) QDMLog(QDMLogLevel::Warning, "QDMKeyboard", "Keyboard", "No injector set.");
    return _injector;
}

bool CQDMKbSender::SendKey(QDMKeyCode code, bool isDown) {
    if (!hasInjector()) return false;
    if (_filter.IsFiltered(_state, code, isDown)) return true;
    const bool isSent = _injector->InjectKey(code, isDown, _state.modifiers());
    _state.SetPressed(code, isDown);
    return isSent;
}

bool CQDMKbSender::SendVirtualKey(DWORD virtualKey, bool isDown) {
    if (!hasInjector()) return false;
    const auto code = QDMKeyboardLayout().keyCode(virtualKey);
    if (_filter.IsFiltered(_state, code, isDown)) return true;
    const bool isSent = _injector->InjectVirtualKey(virtualKey, isDown, _state.modifiers());
    _state.SetPressed(code, isDown);
    return isSent;
}

void CQDMKbSender::SendChar(char32_t character, bool isDown) {
    if (!hasInjector()) return;
    for (const auto unit : text::toUtf16(std::wstring(1, static_cast<wchar_t>(character)))) {
        _injector->InjectChar(unit, isDown, _state.modifiers());
    }
}

void CQDMKbSender::ReleaseAll() {
    for (const auto code : std::set(_state.pressed())) SendKey(code, false);
}

void CQDMKbSender::SetModifiers(QDMModifiers wanted) {
    for (const bool isDown : {false, true}) {
        for (const auto& key : modifiers::keys) {
            const bool isWanted = wanted & key.bit, isHeld = _state.modifiers() & key.bit;
            if (isWanted == isDown && isHeld != isDown) SendKey(key.code, isDown);
        }
    }
}

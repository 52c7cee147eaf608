#pragma once

#include <set>

#include "screen/keyboard/KeyCodes.h"
#include "screen/keyboard/KeyboardLayout.h"

// The keys that this library holds down. What the customer presses is not in it.
class CQDMKbState {
public:
    virtual ~CQDMKbState() = default;

    virtual bool IsPressed(QDMKeyCode code) const;
    virtual void SetPressed(QDMKeyCode code, bool isDown);

    QDMModifiers modifiers() const { return _modifiers; }
    const std::set<QDMKeyCode>& pressed() const { return _pressed; }

private:
    QDMModifiers _modifiers = 0;
    std::set<QDMKeyCode> _pressed;
};

// Hands keys to the system.
class IQDMKbInjector {
public:
    virtual ~IQDMKbInjector() = default;

    virtual bool InjectKey(QDMKeyCode code, bool isDown, QDMModifiers modifiers) = 0;
    virtual bool InjectVirtualKey(DWORD virtualKey, bool isDown, QDMModifiers modifiers) = 0;
    // Half a character, where UTF-16 writes it in two.
    virtual bool InjectChar(char16_t unit, bool isDown, QDMModifiers modifiers) = 0;
    virtual QDMModifiers ReadModifiers() = 0;
};

class IQDMKbKeyboardKeyFilter {
public:
    virtual ~IQDMKbKeyboardKeyFilter() = default;
    // Whether a key is not to be sent.
    virtual bool IsFiltered(const CQDMKbState& state, QDMKeyCode code, bool isDown) = 0;
};

class CQDMKbKeyboardKeyFilter final : public IQDMKbKeyboardKeyFilter {
public:
    // Keys that there are not, and a lock that is held: a second press would switch it back.
    bool IsFiltered(const CQDMKbState& state, QDMKeyCode code, bool isDown) override;
};

// Sends keys and knows which of them are down.
class CQDMKbSender {
public:
    CQDMKbSender(CQDMKbState& state, IQDMKbInjector* injector, IQDMKbKeyboardKeyFilter& filter)
        : _state(state), _injector(injector), _filter(filter) {}

    bool SendKey(QDMKeyCode code, bool isDown);
    bool SendVirtualKey(DWORD virtualKey, bool isDown);
    void SendChar(char32_t character, bool isDown);
    void ReleaseAll();
    // Releases what is not wanted before it presses what is missing.
    void SetModifiers(QDMModifiers wanted);

private:
    bool hasInjector() const;

    CQDMKbState& _state;
    IQDMKbInjector* const _injector;
    IQDMKbKeyboardKeyFilter& _filter;
};

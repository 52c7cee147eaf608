#pragma once

#include <set>

#include "screen/keyboard/KeyCodes.h"
#include "screen/keyboard/KeyboardLayout.h"

// The keys that this library holds down, without those of the customer.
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

// Injects keys.
class IQDMKbInjector {
public:
    virtual ~IQDMKbInjector() = default;

    virtual bool InjectKey(QDMKeyCode code, bool isDown, QDMModifiers modifiers) = 0;
    virtual bool InjectVirtualKey(DWORD virtualKey, bool isDown, QDMModifiers modifiers) = 0;
    // Injects one UTF-16 unit. Some characters need two.
    virtual bool InjectChar(char16_t unit, bool isDown, QDMModifiers modifiers) = 0;
    virtual QDMModifiers ReadModifiers() = 0;
};

class IQDMKbKeyboardKeyFilter {
public:
    virtual ~IQDMKbKeyboardKeyFilter() = default;
    // Returns true when the key must not be sent.
    virtual bool IsFiltered(const CQDMKbState& state, QDMKeyCode code, bool isDown) = 0;
};

class CQDMKbKeyboardKeyFilter final : public IQDMKbKeyboardKeyFilter {
public:
    // Filters invalid keys, and a repeated press of a lock key, which would switch the lock back.
    bool IsFiltered(const CQDMKbState& state, QDMKeyCode code, bool isDown) override;
};

// Sends keys, and remembers which of them are down.
class CQDMKbSender {
public:
    CQDMKbSender(CQDMKbState& state, IQDMKbInjector* injector, IQDMKbKeyboardKeyFilter& filter)
        : _state(state), _injector(injector), _filter(filter) {}

    bool SendKey(QDMKeyCode code, bool isDown);
    bool SendVirtualKey(DWORD virtualKey, bool isDown);
    void SendChar(char32_t character, bool isDown);
    void ReleaseAll();
    // First releases modifiers that are not wanted, then presses the missing ones.
    void SetModifiers(QDMModifiers wanted);

private:
    bool hasInjector() const;

    CQDMKbState& _state;
    IQDMKbInjector* const _injector;
    IQDMKbKeyboardKeyFilter& _filter;
};

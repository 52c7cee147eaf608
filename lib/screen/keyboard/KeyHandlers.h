#pragma once

#include <map>

#include "screen/keyboard/KeyboardSender.h"

// Presses keys by their place on the keyboard.
class CQDMKbHostScancodeHandler {
public:
    explicit CQDMKbHostScancodeHandler(CQDMKbSender& sender) : _sender(sender) {}
    virtual ~CQDMKbHostScancodeHandler() = default;

    virtual bool HandleTransportKey(int key, bool isDown);

protected:
    CQDMKbSender& _sender;
};

// Types characters. It uses the keys of the customer's layout, and sends characters directly that have no
// key.
class CQDMKbHostUnicodeHandler : public CQDMKbHostScancodeHandler {
public:
    CQDMKbHostUnicodeHandler(CQDMKbSender& sender, const CQDMKbState& state)
        : CQDMKbHostScancodeHandler(sender), _state(state) {}

    virtual bool HandleTransportChar(int key, char32_t character, int modifier, bool isDown, int mode);
    void ReleaseAll();

protected:
    // The pressed keys are stored under `key`: at the release, layout and modifiers may have changed.
    void type(int key, char32_t character, bool keepsModifiers);
    void release(int key);

private:
    // One of the two is 0.
    struct Stroke {
        QDMKeyCode code;
        char32_t character;
    };

    void useShortcut(int key, char32_t character);
    void press(int key, QDMKeyCode code);

    const CQDMKbState& _state;
    std::map<int, Stroke> _strokes;
};

// Also handles virtual keys, which older versions of the technician's program send.
class CQDMKbHostLegacyHandler final : public CQDMKbHostUnicodeHandler {
public:
    using CQDMKbHostUnicodeHandler::CQDMKbHostUnicodeHandler;

    void HandleVirtualKey(DWORD key, char32_t character, bool isDown);
    // In this mode, the upper half of a virtual key holds a scan code.
    void setRawScancodeMode(bool isOn) { _isRaw = isOn; }

private:
    bool _isRaw = false;
};

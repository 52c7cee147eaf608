#pragma once

#include <map>

#include "screen/keyboard/KeyboardSender.h"

// Presses keys by their places.
class CQDMKbHostScancodeHandler {
public:
    explicit CQDMKbHostScancodeHandler(CQDMKbSender& sender) : _sender(sender) {}
    virtual ~CQDMKbHostScancodeHandler() = default;

    virtual bool HandleTransportKey(int key, bool isDown);

protected:
    CQDMKbSender& _sender;
};

// Types characters: with the keys that write them in the customer's layout, else as they are.
class CQDMKbHostUnicodeHandler : public CQDMKbHostScancodeHandler {
public:
    CQDMKbHostUnicodeHandler(CQDMKbSender& sender, const CQDMKbState& state)
        : CQDMKbHostScancodeHandler(sender), _state(state) {}

    virtual bool HandleTransportChar(int key, char32_t character, int modifier, bool isDown, int mode);
    void ReleaseAll();

protected:
    // What is pressed for a character is known by `key`, since its release may find another layout and other
    // modifiers.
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

// Also takes virtual keys, as earlier versions of the technician's program send them.
class CQDMKbHostLegacyHandler final : public CQDMKbHostUnicodeHandler {
public:
    using CQDMKbHostUnicodeHandler::CQDMKbHostUnicodeHandler;

    void HandleVirtualKey(DWORD key, char32_t character, bool isDown);
    // Virtual keys then carry a scan code in their upper half.
    void setRawScancodeMode(bool isOn) { _isRaw = isOn; }

private:
    bool _isRaw = false;
};

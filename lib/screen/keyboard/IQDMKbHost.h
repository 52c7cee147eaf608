#pragma once

#include "screen/keyboard/KeyCodes.h"
#include "screen/keyboard/LayoutTracker.h"

// Asked first for every packet. When it answers true, nobody else hears of it.
class IQDMKbPacketFilter {
public:
    virtual ~IQDMKbPacketFilter() = default;
    virtual bool HandleKeyEvent(const QDMKeyEvent& event) = 0;
};

class IQDMKbPacketHandler {
public:
    virtual ~IQDMKbPacketHandler() = default;
    virtual bool HandlePacket(const QDMKeyboardPacket& packet) = 0;
};

// Plays the technician's keys on the customer's computer. One thread at a time; everything that it presses it
// releases in the end.
class IQDMKbHost : public IQDMKbPacketHandler {
public:
    virtual bool SendKeyEvent(const QDMKeyEvent& event) = 0;
    // Not owned.
    virtual void SetPacketFilter(IQDMKbPacketFilter* filter) = 0;
    virtual void ReleaseAllKeys() = 0;
    // What this library holds, and what the system has.
    virtual QDMModifiers GetModifierState() = 0;
    virtual QDMModifiers ReadSystemModifiers() = 0;
    virtual void SetModifierState(QDMModifiers modifiers) = 0;
    // For a technician whose keyboard has Command where the customer's has Alt.
    virtual void SetSwapAltCmd(bool isOn) = 0;
    virtual void SetRawScancodeMode(bool isOn) = 0;
    // What the customer's keyboard writes, and each change of that.
    virtual bool StartLayoutTracking() = 0;
    virtual void StopLayoutTracking() = 0;
    virtual void SetLayoutListener(IQDMKbLayoutListener* listener) = 0;
};

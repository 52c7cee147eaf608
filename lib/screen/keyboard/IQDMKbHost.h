#pragma once

#include "screen/keyboard/KeyCodes.h"
#include "screen/keyboard/LayoutTracker.h"

// Gets each packet first. If it returns true, the packet is handled.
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

// Plays the technician's keys on the customer's computer. Used by one thread at a time. At the end it
// releases every key that it has pressed.
class IQDMKbHost : public IQDMKbPacketHandler {
public:
    virtual bool SendKeyEvent(const QDMKeyEvent& event) = 0;
    // The caller keeps the filter.
    virtual void SetPacketFilter(IQDMKbPacketFilter* filter) = 0;
    virtual void ReleaseAllKeys() = 0;
    // The modifiers that this object holds, and those that Windows reports.
    virtual QDMModifiers GetModifierState() = 0;
    virtual QDMModifiers ReadSystemModifiers() = 0;
    virtual void SetModifierState(QDMModifiers modifiers) = 0;
    // For a technician with a keyboard that has Command where the customer's has Alt.
    virtual void SetSwapAltCmd(bool isOn) = 0;
    virtual void SetRawScancodeMode(bool isOn) = 0;
    // Reports the customer's keyboard layout, and each change of it.
    virtual bool StartLayoutTracking() = 0;
    virtual void StopLayoutTracking() = 0;
    virtual void SetLayoutListener(IQDMKbLayoutListener* listener) = 0;
};

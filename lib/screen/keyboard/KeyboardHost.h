#pragma once

#include <memory>

#include "screen/keyboard/IQDMKbHost.h"
#include "screen/keyboard/KeyHandlers.h"

// The keyboard host, which presses the technician's keys on the customer's computer.
class CQDMKbHost final : public IQDMKbHost {
public:
    // Without an injector, keys go to Windows.
    explicit CQDMKbHost(std::unique_ptr<IQDMKbInjector> injector = nullptr);
    ~CQDMKbHost() override;

    bool HandlePacket(const QDMKeyboardPacket& packet) override;

    // IQDMKbHost
    bool SendKeyEvent(const QDMKeyEvent& event) override { return _sender.SendKey(event.code, event.isDown); }
    void SetPacketFilter(IQDMKbPacketFilter* filter) override { _packetFilter = filter; }
    void ReleaseAllKeys() override { _handler.ReleaseAll(); }
    QDMModifiers GetModifierState() override { return _state.modifiers(); }
    bool isHolding() const { return !_state.pressed().empty(); }
    QDMModifiers ReadSystemModifiers() override { return _injector->ReadModifiers(); }
    void SetModifierState(QDMModifiers modifiers) override { _sender.SetModifiers(modifiers); }
    void SetSwapAltCmd(bool isOn) override { _isAltCmdSwapped = isOn; }
    void SetRawScancodeMode(bool isOn) override { _handler.setRawScancodeMode(isOn); }
    bool StartLayoutTracking() override { return _layoutTracker.Start(); }
    void StopLayoutTracking() override { _layoutTracker.Stop(); }
    void SetLayoutListener(IQDMKbLayoutListener* listener) override { _layoutTracker.SetListener(listener); }

private:
    bool isConsumed(DWORD virtualKey, QDMKeyCode code, bool isDown) const;

    const std::unique_ptr<IQDMKbInjector> _injector;
    CQDMKbKeyboardKeyFilter _keyFilter;
    CQDMKbState _state;
    CQDMKbSender _sender{_state, _injector.get(), _keyFilter};
    CQDMKbHostLegacyHandler _handler{_sender, _state};
    CQDMKbLayoutChangeHandler _layoutTracker;
    IQDMKbPacketFilter* _packetFilter = nullptr;
    bool _isAltCmdSwapped = false;
};

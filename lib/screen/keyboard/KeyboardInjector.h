#pragma once

#include "screen/keyboard/KeyboardSender.h"

// The keyboard injector, which plays keys through Windows.
class CQDMKbWinInjector final : public IQDMKbInjector {
public:
    bool InjectKey(QDMKeyCode code, bool isDown, QDMModifiers modifiers) override;
    bool InjectVirtualKey(DWORD virtualKey, bool isDown, QDMModifiers modifiers) override;
    bool InjectChar(char16_t unit, bool isDown, QDMModifiers modifiers) override;
    QDMModifiers ReadModifiers() override;
};

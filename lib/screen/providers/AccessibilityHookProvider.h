#pragma once

#include "screen/providers/HookDrivenProvider.h"
#include "screen/runtime/Log.h"

// Hears of changes from the programs themselves, which tell people who can't see the screen. Not all of them
// do.
class CQDMAccessibilityHookProvider final : public CQDMHookDrivenProvider,
                                            private TQDMLogFacilityW<CQDMAccessibilityHookProvider> {
public:
    // Null when no program can be heard.
    static std::shared_ptr<CQDMAccessibilityHookProvider> Create();
    ~CQDMAccessibilityHookProvider() override;

private:
    CQDMAccessibilityHookProvider() : TQDMLogFacilityW("AccessibilityHookProvider") {}

    HANDLE _hook = nullptr;
};

#pragma once

#include "screen/mouse/MouseUpdateProvider.h"
#include "screen/providers/HookDrivenProvider.h"
#include "screen/runtime/Log.h"

// Hears of changes from the programs themselves, which tell people who can't see the screen. Not all of them
// do. Where the pointer is comes the same way.
class CQDMAccessibilityHookProvider final : public CQDMHookDrivenProvider,
                                            public CQDMMouseUpdateProvider,
                                            private TQDMLogFacilityW<CQDMAccessibilityHookProvider> {
public:
    // Null when no program can be heard.
    static std::shared_ptr<CQDMAccessibilityHookProvider> Create();
    ~CQDMAccessibilityHookProvider() override;

private:
    CQDMAccessibilityHookProvider() : TQDMLogFacilityW("AccessibilityHookProvider") {}

    void onEvent(LONG object, const CQDMRect& place);

    HANDLE _hook = nullptr;
    POINT _pointer{};
};

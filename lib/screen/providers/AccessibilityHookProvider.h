#pragma once

#include "screen/mouse/MouseUpdateProvider.h"
#include "screen/providers/HookDrivenProvider.h"
#include "screen/runtime/Log.h"

// Gets changes from the accessibility events of the programs. Not all programs send them. The position of the
// pointer comes the same way.
class CQDMAccessibilityHookProvider final : public CQDMHookDrivenProvider,
                                            public CQDMMouseUpdateProvider,
                                            private TQDMLogFacilityW<CQDMAccessibilityHookProvider> {
public:
    // Returns null when Windows reports no such events.
    static std::shared_ptr<CQDMAccessibilityHookProvider> Create();
    ~CQDMAccessibilityHookProvider() override;

private:
    CQDMAccessibilityHookProvider() : TQDMLogFacilityW("AccessibilityHookProvider") {}

    void onEvent(LONG object, const CQDMRect& place);

    HANDLE _hook = nullptr;
    POINT _pointer{};
};

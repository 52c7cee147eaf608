#include "screen/providers/AccessibilityHookProvider.h"

#include "oleacc.h"
#include "winbase.h"

std::shared_ptr<CQDMAccessibilityHookProvider> CQDMAccessibilityHookProvider::Create() {
    std::shared_ptr<CQDMAccessibilityHookProvider> provider(new CQDMAccessibilityHookProvider);
    provider->_hook = SetAccessibleEventHook(
        [](LONG object, const RECT& place, void* self) {
            static_cast<CQDMAccessibilityHookProvider*>(self)->onEvent(object, place);
        },
        provider.get());
    if (!provider->_hook) {
        provider->Log(QDMLogLevel::Error, "Setting hook FAILED [thread:%u]", GetCurrentThreadId());
        return nullptr;
    }
    provider->Log(QDMLogLevel::Debug, "Setting hook succeeded. [hook:%p] [thread:%u]", provider->_hook,
                  GetCurrentThreadId());
    if (provider->StartWorker("AccessibilityHookProvider")) return provider;
    provider->Log(QDMLogLevel::Error, "Waiting for worker thread start FAILED.");
    return nullptr;
}

void CQDMAccessibilityHookProvider::onEvent(LONG object, const CQDMRect& place) {
    if (object != OBJID_CURSOR) {
        AddRect(place);
    } else if (place.left != _pointer.x || place.top != _pointer.y) {
        _pointer = {place.left, place.top};
        NotifyPosition();
    }
}

CQDMAccessibilityHookProvider::~CQDMAccessibilityHookProvider() {
    if (_hook) CloseHandle(_hook);
    StopWorker();
}

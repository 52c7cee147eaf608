#include "screen/providers/SvhookProvider.h"

std::shared_ptr<CQDMSvhookProvider> CQDMSvhookProvider::Create(bool isDeferred) {
    std::shared_ptr<CQDMSvhookProvider> provider(new CQDMSvhookProvider);
    if (!provider->_window.StartWithHook(isDeferred)) {
        provider->Log(QDMLogLevel::Error, "Could not start hook. Not starting worker thread.");
        return nullptr;
    }
    if (!provider->StartWorker("CQDMSvhookProvider")) {
        provider->Log(QDMLogLevel::Error, "Waiting for worker thread start FAILED.");
        return nullptr;
    }
    provider->Log(QDMLogLevel::Info, "Constructing CQDMSvhookProvider was successful");
    return provider;
}

CQDMSvhookProvider::~CQDMSvhookProvider() {
    _window.Stop();
    StopWorker();
    Log(QDMLogLevel::Info, "Destructing CQDMSvhookProvider is SUCCEEDED");
}

CQDMScreenUpdate CQDMSvhookProvider::CollectUpdate(const CQDMMonitor& monitor) {
    auto update = CQDMHookDrivenProvider::CollectUpdate(monitor);
    if (_isBlind) update.flags |= CQDMScreenUpdate::RefreshAll;
    return update;
}

void CQDMSvhookProvider::OnCursorChanged() {
    CQDMCursor cursor;
    if (cursor.Capture()) NotifyShape(cursor);
}

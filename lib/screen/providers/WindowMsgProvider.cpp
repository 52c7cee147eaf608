#include "screen/providers/WindowMsgProvider.h"

#include "text/Text.h"

using namespace std::chrono_literals;

std::shared_ptr<CQDMWindowMsgProvider> CQDMWindowMsgProvider::Create() {
    std::shared_ptr<CQDMWindowMsgProvider> provider(new CQDMWindowMsgProvider);
    // No message tells of another desktop.
    provider->SetInterval(200ms);
    if (!provider->_window.Start()) {
        provider->Log(QDMLogLevel::Error, "Could not start hook. Not starting worker thread.");
        return nullptr;
    }
    if (provider->StartWorker("CQDMWindowMsgProvider")) return provider;
    provider->Log(QDMLogLevel::Error, "Waiting for worker thread start FAILED.");
    return nullptr;
}

CQDMWindowMsgProvider::~CQDMWindowMsgProvider() {
    _window.Stop();
    StopWorker();
}

bool CQDMWindowMsgProvider::OnThreadInit() {
    _desktop.SwitchToInputDesktop();
    return true;
}

void CQDMWindowMsgProvider::OnInterval() {
    if (!_desktop.SwitchToInputDesktop()) return;
    Log(QDMLogLevel::Debug, "Input desktop changed: %s",
        text::toUtf8(_desktop.GetCurrentDesktopName()).c_str());
    AddFlags(CQDMScreenUpdate::InputDesktopChanged);
}

#include "screen/providers/WindowMsgProvider.h"

#include <algorithm>
#include <utility>

#include "text/Text.h"

using namespace std::chrono_literals;

std::shared_ptr<CQDMWindowMsgProvider> CQDMWindowMsgProvider::Create(CQDMEventDispatcher& events) {
    std::shared_ptr<CQDMWindowMsgProvider> provider(new CQDMWindowMsgProvider(events));
    // Windows sends no message when the visible desktop changes, so check at intervals.
    provider->SetInterval(200ms);
    if (!provider->_window.Start()) {
        provider->Log(QDMLogLevel::Error, "Could not start hook. Not starting worker thread.");
        return nullptr;
    }
    if (provider->StartWorker("CQDMWindowMsgProvider")) return provider;
    provider->Log(QDMLogLevel::Error, "Waiting for worker thread start FAILED.");
    return nullptr;
}

CQDMWindowMsgProvider::CQDMWindowMsgProvider(CQDMEventDispatcher& events)
    : TQDMLogFacilityW("CQDMWindowMsgProvider"), _events(events) {
    QDMEnumerateMonitors(_monitors);
}

CQDMWindowMsgProvider::~CQDMWindowMsgProvider() {
    _window.Stop();
    StopWorker();
}

void CQDMWindowMsgProvider::OnDisplayChange() {
    AddFlags(CQDMScreenUpdate::DisplayChanged);
    std::vector<CQDMMonitor> monitors;
    QDMEnumerateMonitors(monitors);
    const bool isSame = std::equal(monitors.begin(), monitors.end(), _monitors.begin(), _monitors.end(),
                                   [](const CQDMMonitor& a, const CQDMMonitor& b) {
                                       return a.rect == b.rect && a.bitsPerPixel == b.bitsPerPixel;
                                   });
    _monitors = std::move(monitors);
    if (!isSame) _events.Post(EventTypeResolutionChange);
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

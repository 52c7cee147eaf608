#include "screen/providers/MirrorDriverProvider.h"

#include <utility>

namespace {

constexpr int attempts = 3;

CQDMScreenUpdate tellAll(DWORD flags) {
    CQDMMonitor desktop;
    desktop.flags = CQDMMonitor::Valid | CQDMMonitor::WholeDesktop;
    return {{}, desktop, flags, nullptr};
}

} // namespace

std::shared_ptr<CQDMMirrorDriverProvider> CQDMMirrorDriverProvider::Create(CQDMEventDispatcher& events,
                                                                           QDMMirrorDriverFinder findDriver) {
    auto agent = findDriver();
    if (!agent) return nullptr;
    std::shared_ptr<CQDMMirrorDriverProvider> provider(
        new CQDMMirrorDriverProvider(events, std::move(findDriver)));
    provider->_agent = std::move(agent);
    return provider;
}

CQDMMirrorDriverProvider::CQDMMirrorDriverProvider(CQDMEventDispatcher& events,
                                                   QDMMirrorDriverFinder findDriver)
    : TQDMLogFacilityW("MirrorDrvProvider"), _events(events), _findDriver(std::move(findDriver)) {
    _events.Register(EventTypeResolutionChange, this, [this] {
        _hasDisplayChanged = true;
        Log(QDMLogLevel::Debug, "Display change event arrived.");
    });
}

CQDMMirrorDriverProvider::~CQDMMirrorDriverProvider() {
    _events.Unregister(EventTypeResolutionChange, this);
}

CQDMScreenUpdate CQDMMirrorDriverProvider::CollectUpdate(const CQDMMonitor& monitor) {
    if (_hasDisplayChanged.exchange(false)) {
        _agent = nullptr;
        return tellAll(CQDMScreenUpdate::DisplayChanged);
    }
    auto& copy = _copies[monitor];
    for (int attempt = 0; attempt < attempts; ++attempt) {
        if (!_agent) {
            Log(QDMLogLevel::Debug, "Reinitializing mirror driver agent");
            _agent = _findDriver();
            if (!_agent) break;
            // The changes since the loss of the driver are unknown, so all copies are outdated.
            _copies.ForEach([](const CQDMMonitor&, Copy& each) { each.image = nullptr; });
        }
        CQDMRegionSet changes;
        if (takeChanges() && complete(copy, monitor, changes)) return {changes, monitor, 0, copy.image};
        _agent = nullptr;
    }
    Log(QDMLogLevel::Error, "Mirror driver agent failed to acquire screen image!");
    return tellAll(CQDMScreenUpdate::Failed);
}

bool CQDMMirrorDriverProvider::takeChanges() {
    CQDMScreenUpdate update;
    if (!_agent->GetChangeFlagsAndRects(update)) return false;
    _copies.ForEach([&](const CQDMMonitor&, Copy& copy) { copy.missing.Union(update.changes.changed); });
    Notify(tellAll(update.flags));
    return true;
}

bool CQDMMirrorDriverProvider::complete(Copy& copy, const CQDMMonitor& monitor, CQDMRegionSet& changes) {
    const auto info =
        CQDMImageInfo::Make(static_cast<std::uint32_t>(monitor.rect.Width()),
                            static_cast<std::uint32_t>(monitor.rect.Height()), monitor.bitsPerPixel, false);
    if (!copy.image || !copy.image->GetImageInfo().HasFormatOf(info)) {
        copy.image = std::make_shared<CQDMByteArrayImageBuffer>(info);
        copy.missing = CQDMRegion_Win32(monitor.rect);
    }
    copy.missing.Intersect(CQDMRegion_Win32(monitor.rect));
    for (int i = 0; i < copy.missing.GetRectCount(); ++i) {
        if (!_agent->GetImageAndMoves(*copy.image, monitor.rect, copy.missing.GetRect(i), changes))
            return false;
    }
    changes.changed.Union(copy.missing);
    copy.missing.SetEmpty();
    return true;
}

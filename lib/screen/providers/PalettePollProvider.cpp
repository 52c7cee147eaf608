#include "screen/providers/PalettePollProvider.h"

#include "screen/runtime/Log.h"

CQDMScreenUpdate CQDMPalettePollProvider::CollectUpdate(const CQDMMonitor& monitor) {
    const bool isNew = hasChanged(monitor);
    if (isNew) {
        QDMLog(QDMLogLevel::Debug, "ScrSrv", "CQDMPalettePollProvider",
               "Palette difference detected by polling.");
    }
    return {{}, monitor, isNew ? CQDMScreenUpdate::RefreshAll : DWORD{}, nullptr};
}

bool CQDMPalettePollProvider::hasChanged(const CQDMMonitor& monitor) {
    if (monitor.bitsPerPixel > 8) return false;
    const std::lock_guard lock(_mutex);
    const auto now = std::chrono::steady_clock::now();
    if (now < _nextLook) return false;
    _nextLook = now + std::chrono::milliseconds(500);
    auto palette = QDMReadPalette(monitor);
    if (palette.empty() || palette == _palette) return false;
    _palette = std::move(palette);
    return true;
}

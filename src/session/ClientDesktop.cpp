#include "session/ClientDesktop.h"

#include "windows.h"

namespace solvane::service {

ClientDesktop::ClientDesktop(ISessionController& session) : _session(session) {
    _session.addObserver(this);
    // A killed process may have left the customer without a wallpaper.
    const CQDMVisualEffectController leftovers;
}

ClientDesktop::~ClientDesktop() {
    _session.removeObserver(this);
}

void ClientDesktop::onSessionControllerToggleWallpaper(bool isShown) {
    _session.sendWallpaperResult(isShown ? restoreWallpaper() : disableWallpaper());
}

bool ClientDesktop::readWallpaper(std::wstring& path) {
    wchar_t current[260]{};
    if (!SystemParametersInfoW(SPI_GETDESKWALLPAPER, static_cast<UINT>(std::size(current)), current, 0)) {
        _logger.error("Failed to get current wallpaper setting");
        return false;
    }
    path = current;
    return true;
}

bool ClientDesktop::disableWallpaper() {
    std::wstring path;
    if (!readWallpaper(path)) return false;
    // A second request finds no wallpaper.
    if (!path.empty()) {
        _effects.emplace();
        _effects->Apply(QDMWallpaper);
        if (!readWallpaper(path) || !path.empty()) {
            _effects.reset();
            _logger.error("Failed to disable wallpaper");
            return false;
        }
    }
    _wasDisabled = true;
    return true;
}

bool ClientDesktop::restoreWallpaper() {
    if (!_wasDisabled) {
        _logger.warning("Try to restore wallpaper state without previous modification");
        return false;
    }
    if (!_effects) return true;
    _effects->Undo(QDMWallpaper);
    std::wstring path;
    if (!readWallpaper(path) || path.empty()) {
        _logger.error("Failed to restore wallpaper");
        return false;
    }
    _effects.reset();
    return true;
}

} // namespace solvane::service

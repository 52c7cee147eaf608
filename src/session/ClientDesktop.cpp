#include "session/ClientDesktop.h"

#include "screen/effects/VisualEffectController.h"
#include "windows.h"

namespace solvane::service {

ClientDesktop::ClientDesktop(ISessionController& session) : _session(session) {
    _session.addObserver(this);
    // A killed process may have left the customer without them.
    const CQDMVisualEffectController leftovers;
}

ClientDesktop::~ClientDesktop() {
    _session.removeObserver(this);
    if (_wallpaper) restoreWallpaper();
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
    std::wstring current;
    if (!readWallpaper(current)) return false;
    wchar_t none[] = L"";
    if (!SystemParametersInfoW(SPI_SETDESKWALLPAPER, 0, none, SPIF_SENDCHANGE)) {
        _logger.error("Failed to disable wallpaper");
        return false;
    }
    // The second time there is none to be kept, nor while the screen server has taken it off: that one puts
    // it back.
    if (!_wallpaper || !current.empty()) _wallpaper = current;
    return true;
}

bool ClientDesktop::restoreWallpaper() {
    if (!_wallpaper) {
        _logger.warning("Try to restore wallpaper state without previous modification");
        return false;
    }
    // The customer may have chosen another one meanwhile.
    std::wstring current;
    if (_wallpaper->empty() || (readWallpaper(current) && !current.empty())) return true;
    if (!SystemParametersInfoW(SPI_SETDESKWALLPAPER, 0, _wallpaper->data(), SPIF_SENDCHANGE)) {
        _logger.error("Failed to restore wallpaper");
        return false;
    }
    return true;
}

} // namespace solvane::service

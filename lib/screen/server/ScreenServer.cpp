#include "screen/server/ScreenServer.h"

#include <atomic>
#include <utility>

#include "screen/server/HealthCheck.h"

IQDMScreenServer* CreateScreenServer() {
    if (CQDMHealthCheck().Run()) return new CQDMScreenServer;
    QDMLog(QDMLogLevel::Critical, "ScrSrv", "", "There was error in health check!");
    return nullptr;
}

void DestroyScreenServer(IQDMScreenServer* server) {
    delete server;
}

CQDMScreenServer::CQDMScreenServer(QDMMirrorDriverFinder findDriver) : _providers(std::move(findDriver)) {
    // Restores effects that a killed process has left switched off.
    const CQDMVisualEffectController leftovers;
}

CQDMScreenServer::~CQDMScreenServer() {
    if (_screens.empty()) return;
    Log(QDMLogLevel::Critical, "There are %zu unreleased IQDMScreen instances at cleanup!", _screens.size());
}

std::unique_ptr<IQDMScreen> CQDMScreenServer::CreateScreen() {
    static std::atomic<int> lastNumber = 0;
    const std::lock_guard lock(_mutex);
    auto screen =
        std::make_unique<CQDMScreen>(static_cast<IQDMScreenOwner&>(*this), ++lastNumber, _supportArguments);
    _screens.insert(screen.get());
    return screen;
}

void CQDMScreenServer::SetSupportProcessArguments(const std::wstring& first, const std::wstring& second,
                                                  const std::wstring& third) {
    const std::lock_guard lock(_mutex);
    _supportArguments = {first, second, third};
}

void CQDMScreenServer::RemoveScreen(IQDMScreen& screen) {
    const std::lock_guard lock(_mutex);
    _screens.erase(&screen);
}

DWORD CQDMScreenServer::ApplyVisualEffects(DWORD effects) {
    const std::lock_guard lock(_mutex);
    if (!_effects) _effects = std::make_unique<CQDMVisualEffectController>();
    return _effects->Apply(effects);
}

DWORD CQDMScreenServer::UndoVisualEffects(DWORD effects) {
    const std::lock_guard lock(_mutex);
    return _effects ? _effects->Undo(effects) : effects & QDMAllVisualEffects;
}

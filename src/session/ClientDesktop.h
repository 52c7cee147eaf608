#pragma once

#include <optional>
#include <string>

#include "common/logging/Logger.h"
#include "screen/effects/VisualEffectController.h"
#include "session/ISessionController.h"

namespace solvane::service {

// Takes the wallpaper off the customer's desktop, which makes the picture cheaper, and puts it back: when the
// technician says so, or at the end of the session. When this process is killed, the next one puts it back.
class ClientDesktop final : private ISessionControllerClient {
public:
    // It must outlive the object.
    explicit ClientDesktop(ISessionController& session);
    ~ClientDesktop() override;

private:
    // ISessionControllerClient
    void onSessionControllerToggleWallpaper(bool isShown) override;

    bool readWallpaper(std::wstring& path);
    bool disableWallpaper();
    bool restoreWallpaper();

    ISessionController& _session;
    common::Logger _logger{"ClientDesktop"};
    // Keeps the wallpaper where a killed process can't lose it. Only while this session has taken it off: a
    // computer has one at a time, and another session may need it.
    std::optional<CQDMVisualEffectController> _effects;
    // The technician has asked for it once.
    bool _wasDisabled = false;
};

} // namespace solvane::service

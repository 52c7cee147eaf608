#pragma once

#include <optional>
#include <string>

#include "common/logging/Logger.h"
#include "screen/effects/VisualEffectController.h"
#include "session/ISessionController.h"

namespace solvane::service {

// Removes the customer's wallpaper for the technician, which makes the picture cheaper, and puts it back at
// the end of the session. When this process is killed, the next one puts it back.
class ClientDesktop final : private ISessionControllerClient {
public:
    // The session must outlive the object.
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
    // Keeps the wallpaper on the disk. Exists only while this session has removed it, since another session
    // may do the same.
    std::optional<CQDMVisualEffectController> _effects;
    // The technician has removed the wallpaper once.
    bool _wasDisabled = false;
};

} // namespace solvane::service

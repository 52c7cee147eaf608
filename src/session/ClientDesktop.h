#pragma once

#include <optional>
#include <string>

#include "common/logging/Logger.h"
#include "session/ISessionController.h"

namespace solvane::service {

// Takes the wallpaper off the customer's desktop, which makes the picture cheaper, and puts it back: when the
// technician says so, or at the end of the session.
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
    // The user's own, once it has been taken off.
    std::optional<std::wstring> _wallpaper;
};

} // namespace solvane::service

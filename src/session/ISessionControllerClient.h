#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "session/AttendedStopReason.h"

namespace solvane::service {

class EncryptedString;

// Hears what happens in a session. All calls come on the main thread, and to the observers in no certain
// order.
class ISessionControllerClient {
public:
    virtual ~ISessionControllerClient() = default;

    // The session's life.
    virtual void onSessionControllerConnecting(bool /*isReconnecting*/) {}
    // The host is empty and the port 0 without a proxy.
    virtual void onSessionControllerConnected(const std::string& /*proxyHost*/, std::uint16_t /*proxyPort*/,
                                              const std::string& /*proxyUser*/,
                                              const std::string& /*proxyPassword*/) {}
    virtual void onSessionControllerPickedUp() {}
    virtual void onSessionControllerHold() {}
    virtual void onSessionControllerStopping(const common::AttendedStopReason& /*reason*/) {}
    virtual void onSessionControllerDone(const common::AttendedStopReason& /*reason*/) {}

    // For the customer.
    virtual void onSessionControllerRemoteControlPermissionRequest(const std::string& /*technician*/) {}
    virtual void onSessionControllerFileBrowserPermissionRequest() {}
    // The questions have gone with the former windows.
    virtual void onSessionControllerNewWindows() {}
    virtual void onSessionControllerOpenWebsite(const std::string& /*browser*/, const std::string& /*url*/) {}
    virtual void onSessionControllerClipboardSyncToggled(bool /*isEnabled*/) {}
    virtual void onSessionControllerSetClipboardText(const std::string& /*text*/, bool /*forcePaste*/) {}
    // What a technician has written.
    virtual void onSessionControllerChatMessage(const std::string& /*text*/, bool /*history*/) {}

    // For the computer.
    virtual void onSessionControllerRebootRequest(int /*mode*/) {}
    virtual void onSessionControllerServiceModeRequest(const std::string& /*user*/,
                                                       const std::string& /*password*/) {}
    virtual void onSessionControllerStartSystemInfoPolling() {}
    virtual void onSessionControllerStopSystemInfoPolling() {}

    virtual void onSessionControllerUnattendedInstallRequest(const std::string& /*url*/,
                                                             const std::string& /*arguments*/) {}
    virtual void onSessionControllerToggleWallpaper(bool /*isShown*/) {}
    virtual void onSessionControllerCheckV4Credentials(const std::shared_ptr<EncryptedString>& /*key*/) {}
    virtual void onSessionControllerInjectV4Credentials() {}

    // For the remote control.
    virtual void onSessionControllerRemoteControlRequested() {}
    virtual void onSessionControllerMediaMessage(const std::string& /*signal*/) {}
    virtual void onSessionControllerInputFailStateRequest() {}
    virtual void onSessionControllerForcePasteRequest() {}
    virtual void onSessionControllerStartScreenBlanking() {}
    virtual void onSessionControllerStopScreenBlanking() {}
};

} // namespace solvane::service

#pragma once

#include <functional>
#include <string>

#include "common/events/Delegate.h"

namespace solvane::unattended {

// Acts on what the user chooses in the tray.
class IViewDelegate {
public:
    virtual ~IViewDelegate() = default;

    // Windows has accepted this password.
    virtual void storeCredentials(const std::wstring& user, const std::wstring& password) = 0;
    virtual void revokeCredentials() = 0;
    // With the nine digits of a support key.
    virtual void joinSession(const std::string& pinCode) = 0;
    virtual void uninstall() = 0;
};

} // namespace solvane::unattended

// All that a user sees of the agent: an icon in the tray with a menu, its dialogs and its messages. The calls
// also count while there is no tray yet. Main thread only.
class IUnattendedUiProvider : public common::Delegate<solvane::unattended::IViewDelegate> {
public:
    enum class ConnectionState { Online, Reconnecting, Offline };
    enum class AppletDownloadStatus { Started, Finished, Failed, WrongKey };

    virtual void setConnectionState(ConnectionState state) = 0;
    virtual void credentialsStored() = 0;
    virtual void credentialsRevoked() = 0;
    virtual void sessionStateChanged(bool sessionIsRunning) = 0;
    // While the dialog is open, a further call for the same proxy changes nothing. The first call's handler
    // is called, each time the dialog closes.
    virtual void showProxyCredentialsDialog(
        const std::string& description,
        std::function<void(bool cancelled, const std::wstring& user, const std::wstring& password)>
            onResult) = 0;
    virtual void showAppletDownloadMessage(AppletDownloadStatus status) = 0;
    virtual void hideTrayIcon() = 0;
};

#pragma once

#include <memory>

#include <QMenu>
#include <QObject>
#include <QSystemTrayIcon>

#include "widgets/dialogs/AboutDialog.h"
#include "widgets/dialogs/JoinASessionDialog.h"
#include "widgets/dialogs/LogonCredentialsDialog.h"
#include "widgets/dialogs/ProxyCredentialsDialog.h"
#include "widgets/dialogs/UninstallConfirmationDialog.h"
#include "widgets/tray/IUnattendedUiProvider.h"
#include "widgets/tray/UnattendedUiSettings.h"

class UnattendedUiProvider final : public IUnattendedUiProvider {
public:
    // The icon comes with Qt's next events.
    explicit UnattendedUiProvider(UnattendedUiSettings settings);
    ~UnattendedUiProvider() override;

    void setConnectionState(ConnectionState state) override;
    void credentialsStored() override;
    void credentialsRevoked() override;
    void sessionStateChanged(bool sessionIsRunning) override;
    void showProxyCredentialsDialog(const std::string& description,
                                    ProxyCredentialsDialog::ResultHandler onResult) override;
    void showAppletDownloadMessage(AppletDownloadStatus status) override;
    void hideTrayIcon() override;

private:
    void setupTray();
    void showIcon();
    void withdrawProxyQuestion();
    // Brings the menu up to date.
    void refresh();
    void onActivated(QSystemTrayIcon::ActivationReason reason);

    void later(const char* name, std::function<void()> work);
    template <typename DialogType, typename... Arguments>
    void open(std::unique_ptr<DialogType>& dialog, Arguments&&... arguments);

    void showAbout();
    void askForCredentials();
    void askForSupportKey();
    void askForUninstallation();

    const UnattendedUiSettings _settings;
    ConnectionState _connectionState = ConnectionState::Offline;
    bool _hasCredentials = false;
    bool _isSessionRunning = false;

    QMenu _menu;
    QAction* _status = nullptr;
    QAction* _credentials = nullptr;
    QAction* _revocation = nullptr;
    QAction* _join = nullptr;
    QSystemTrayIcon _icon;

    // Each dialog is made when it is first opened.
    std::unique_ptr<ProxyCredentialsDialog> _proxyDialog;
    std::unique_ptr<AboutDialog> _aboutDialog;
    std::unique_ptr<LogonCredentialsDialog> _credentialsDialog;
    std::unique_ptr<JoinASessionDialog> _joinDialog;
    std::unique_ptr<UninstallConfirmationDialog> _uninstallDialog;
    // What is still to be done belongs to this object, which is the last member and goes first.
    QObject _context;
};

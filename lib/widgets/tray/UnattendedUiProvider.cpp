#include "widgets/tray/UnattendedUiProvider.h"

#include <QApplication>
#include <QCursor>
#include <QLoggingCategory>
#include <QTimer>

#include "qt-platform/Posting.h"
#include "text/NameOf.h"
#include "widgets/Foreground.h"
#include "widgets/Resources.h"
#include "widgets/Texts.h"
#include "widgets/theme/ThemeController.h"

namespace {

Q_LOGGING_CATEGORY(category, "UnattendedUiProvider")

constexpr char productTitle[] = "Veyradesk Remote Support";
constexpr int messageMs = 10000;

const char* keyOf(IUnattendedUiProvider::ConnectionState state) {
    using State = IUnattendedUiProvider::ConnectionState;
    switch (state) {
        case State::Online:
            return "QMSG_UNATTENDED_CONNECTION_ONLINE";
        case State::Reconnecting:
            return "QMSG_UNATTENDED_CONNECTION_RECONNECTING";
        case State::Offline:
            return "QMSG_UNATTENDED_CONNECTION_OFFLINE";
    }
    BOOST_ASSERT_MSG(false, "ConnectionState: not every case is handled");
    return nullptr;
}

const char* keyOf(IUnattendedUiProvider::AppletDownloadStatus status) {
    using Status = IUnattendedUiProvider::AppletDownloadStatus;
    switch (status) {
        case Status::Started:
            return "QMSG_MESSAGE_APPLET_DOWNLOADING_STARTED";
        case Status::Finished:
            return "QMSG_MESSAGE_APPLET_DOWNLOADING_FINISHED";
        case Status::Failed:
            return "QMSG_MESSAGE_APPLET_DOWNLOADING_FAILED";
        case Status::WrongKey:
            return "QMSG_MESSAGE_INVALID_SUPPORT_KEY";
    }
    BOOST_ASSERT_MSG(false, "AppletDownloadStatus: not every case is handled");
    return nullptr;
}

QString textOf(const char* key) {
    return key ? QCoreApplication::translate("QObject", key) : QString();
}

const char* nameOf(UnattendedEnvironment environment) {
    constexpr const char* names[] = {"Prod", "Stage", "Dev", "Poc", "Local"};
    return text::nameOf(environment, names);
}

} // namespace

UnattendedUiProvider::UnattendedUiProvider(UnattendedUiSettings settings) : _settings(std::move(settings)) {
    QApplication::setQuitOnLastWindowClosed(false);
    QApplication::setPalette(ThemeController(UiTheme::loaded(), UiTheme::defaults()).palette());
    later("setupTray", [this] { setupTray(); });
}

UnattendedUiProvider::~UnattendedUiProvider() = default;

void UnattendedUiProvider::later(const char* name, std::function<void()> work) {
    post(&_context, category(), name, std::move(work));
}

void UnattendedUiProvider::setupTray() {
    const auto add = [this](const QString& text, void (UnattendedUiProvider::*action)()) {
        return _menu.addAction(text, &_context, [this, action] { (this->*action)(); });
    };
    _status = _menu.addAction(QString());
    _status->setEnabled(false);
    _status->setVisible(!_settings.offline);
    add(QCoreApplication::translate("QAction", "QMSG_UNATTENDED_POPUP_ABOUT"),
        &UnattendedUiProvider::showAbout);
    _credentials = add({}, &UnattendedUiProvider::askForCredentials);
    _revocation =
        _menu.addAction(QCoreApplication::translate("QAction", "QMSG_UNATTENDED_POPUP_REVOKE_CREDENTIALS"),
                        &_context, [this] {
                            if (hasDelegate()) delegate()->revokeCredentials();
                        });
    if (_settings.offline) {
        _join = add(QCoreApplication::translate("QAction", "QMSG_UNATTENDED_POPUP_JOIN_A_SESSION"),
                    &UnattendedUiProvider::askForSupportKey);
    }
    _menu.addSeparator();
    add(textOf("QMSG_UNATTENDED_POPUP_UNINSTALL"), &UnattendedUiProvider::askForUninstallation);
    refresh();

    _icon.setIcon(QIcon(productIconPath));
    _icon.setToolTip(_settings.offline
                         ? QCoreApplication::translate("QAction", "QMSG_CUSTOMER_ATTENDED_APP_TITLE")
                         : QCoreApplication::translate("QAction", "QMSG_UNATTENDED_TITLE"));
    _icon.setContextMenu(&_menu);
    QObject::connect(&_icon, &QSystemTrayIcon::activated, &_context,
                     [this](auto reason) { onActivated(reason); });
    showIcon();
}

// Qt does not wait for a tray that is not there yet. On X11, its platform object tells when one comes; on
// other systems there always is one.
void UnattendedUiProvider::showIcon() {
    _icon.show();
    if (QSystemTrayIcon::isSystemTrayAvailable()) return;
    qCInfo(category, "There is no tray yet.");
    auto* const platform = reinterpret_cast<QObject*>(QGuiApplication::platformNativeInterface());
    if (platform->metaObject()->indexOfSignal("systemTrayWindowChanged(QScreen*)") < 0) return;
    auto* const tray = new QTimer(&_context);
    tray->setSingleShot(true);
    QObject::connect(platform, SIGNAL(systemTrayWindowChanged(QScreen*)), tray, SLOT(start()));
    QObject::connect(tray, &QTimer::timeout, &_context, [this, tray] {
        if (!QSystemTrayIcon::isSystemTrayAvailable()) return;
        tray->deleteLater();
        _icon.hide();
        _icon.show();
    });
}

void UnattendedUiProvider::hideTrayIcon() {
    _icon.hide();
}

// Any other click than the right one. Qt opens the menu for that one itself.
void UnattendedUiProvider::onActivated(QSystemTrayIcon::ActivationReason reason) {
    if (reason != QSystemTrayIcon::Context && !_menu.isVisible()) _menu.popup(QCursor::pos());
}

void UnattendedUiProvider::refresh() {
    if (!_status) return;
    _status->setText(fill(textOf("QMSG_UNATTENDED_CONNECTION_STATUS"), {textOf(keyOf(_connectionState))}));
    _credentials->setText(
        _hasCredentials ? QCoreApplication::translate("QAction", "QMSG_UNATTENDED_POPUP_CHANGE_CREDENTIALS")
                        : QCoreApplication::translate("QAction", "QMSG_UNATTENDED_POPUP_STORE_CREDENTIALS"));
    _revocation->setVisible(_hasCredentials);
    if (_join) _join->setEnabled(!_isSessionRunning);
}

void UnattendedUiProvider::setConnectionState(ConnectionState state) {
    _connectionState = state;
    refresh();
    if (state == ConnectionState::Online) later("withdrawProxyQuestion", [this] { withdrawProxyQuestion(); });
}

void UnattendedUiProvider::credentialsStored() {
    _hasCredentials = true;
    refresh();
}

void UnattendedUiProvider::credentialsRevoked() {
    _hasCredentials = false;
    refresh();
}

void UnattendedUiProvider::sessionStateChanged(bool sessionIsRunning) {
    _isSessionRunning = sessionIsRunning;
    refresh();
}

void UnattendedUiProvider::showAppletDownloadMessage(AppletDownloadStatus status) {
    if (const auto* const key = keyOf(status))
        _icon.showMessage(productTitle, textOf(key), QSystemTrayIcon::Information, messageMs);
}

template <typename DialogType, typename... Arguments>
void UnattendedUiProvider::open(std::unique_ptr<DialogType>& dialog, Arguments&&... arguments) {
    if (!dialog) dialog = std::make_unique<DialogType>(std::forward<Arguments>(arguments)...);
    dialog->show();
    // The dialog may be open behind other windows.
    dialog->raise();
    dialog->activateWindow();
}

void UnattendedUiProvider::showProxyCredentialsDialog(const std::string& description,
                                                      ProxyCredentialsDialog::ResultHandler onResult) {
    later("showProxyCredentialsDialog", [this, description, onResult] {
        // A password that the user has typed for one proxy must not go to another.
        if (!_proxyDialog || !_proxyDialog->isFor(description))
            _proxyDialog = std::make_unique<ProxyCredentialsDialog>(onResult, nullptr);
        _proxyDialog->setProxyInfo(description);
        // The user may be typing in another program, and the rest would go to the proxy.
        _proxyDialog->setAttribute(Qt::WA_ShowWithoutActivating, !isKeyboardFree());
        _proxyDialog->show();
    });
}

// Closes the question without an answer: the agent has reached the servers without the password.
void UnattendedUiProvider::withdrawProxyQuestion() {
    if (!_proxyDialog || _proxyDialog->isBeingFilled()) return;
    _proxyDialog->Dialog::done(QDialog::Rejected);
    _proxyDialog.reset();
}

void UnattendedUiProvider::showAbout() {
    open(_aboutDialog, _settings.companyId, nameOf(_settings.environment));
}

void UnattendedUiProvider::askForCredentials() {
    if (!hasDelegate()) return;
    open(_credentialsDialog, [this](const std::wstring& user, const std::wstring& password) {
        if (hasDelegate()) delegate()->storeCredentials(user, password);
    });
}

void UnattendedUiProvider::askForSupportKey() {
    if (!hasDelegate()) return;
    open(_joinDialog, [this](const std::string& key) {
        if (hasDelegate()) delegate()->joinSession(key);
    });
}

void UnattendedUiProvider::askForUninstallation() {
    if (!hasDelegate()) return;
    open(_uninstallDialog, [this] {
        if (hasDelegate()) delegate()->uninstall();
    });
}

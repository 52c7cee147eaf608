#include "widgets/AppletUiProvider.h"

#include <utility>

#include <QApplication>
#include <QLoggingCategory>
#include <QScreen>
#include <QTimer>

#include "system/ProgramStart.h"
#include "widgets/Foreground.h"
#include "widgets/OthersWork.h"
#include "widgets/Texts.h"
#include "widgets/dialogs/EndSessionConfirmationDialog.h"
#include "widgets/dialogs/PermissionDialogs.h"

using interprocess::ipcmessages::DisplayChanged;
using interprocess::ipcmessages::ScreenShareState;

namespace {

Q_LOGGING_CATEGORY(category, "AppletUiProvider")

constexpr int pageRestMs = 2000;

// Monitors are told in the screen's own pixels, and windows are placed in those of their scale.
std::map<std::uint32_t, QRect> mapMonitorsToScreens(const std::vector<helper::MonitorData>& monitors) {
    std::map<std::uint32_t, QRect> places;
    for (const auto& monitor : monitors) {
        const QRect pixels(monitor.left, monitor.top, monitor.right - monitor.left,
                           monitor.bottom - monitor.top);
        const QScreen* found = nullptr;
        for (const auto* const screen : QGuiApplication::screens()) {
            const QRect all(screen->geometry().topLeft(), screen->size() * screen->devicePixelRatio());
            if (all.contains(pixels.center())) found = screen;
        }
        if (!found || pixels.isEmpty()) {
            qCDebug(category) << "Cannot find QScreen to id:" << monitor.id << "in"
                              << QGuiApplication::screens();
            continue;
        }
        const auto origin = found->geometry().topLeft();
        const auto scale = found->devicePixelRatio();
        places[monitor.id] = QRect(origin + (pixels.topLeft() - origin) / scale, pixels.size() / scale);
        qCDebug(category) << "Mapping monitorId" << monitor.id << "to" << places[monitor.id];
    }
    return places;
}

// Without a title a window bears the program's name, which Qt keeps from screen readers.
void nameWindow(QWidget& window, const QString& title) {
    window.setWindowTitle(title);
    window.setAccessibleName(title.isEmpty() ? QGuiApplication::applicationDisplayName() : title);
}

// Once the keyboard is elsewhere. A window that goes with it has Qt look for the next one, and not find that
// which the window manager has chosen: keys would be lost.
void deleteWithoutFocus(Dialog* dialog) {
    QTimer::singleShot(1000, dialog, &QObject::deleteLater);
}

} // namespace

AppletUiProvider::AppletUiProvider(const AppletUiOptions& options)
    : _options(options), _theme(UiTheme::loaded(), UiTheme::defaults()) {
    QApplication::setPalette(_theme.palette());
    _pageRest.setSingleShot(true);
    _pageRest.setInterval(pageRestMs);
    QObject::connect(&_pageRest, &QTimer::timeout, &_context, [this] { showNextPage(); });
    later([this] { createWindows(); });
}

AppletUiProvider::~AppletUiProvider() = default;

void AppletUiProvider::later(std::function<void()> work) {
    doForOthers(&_context, std::move(work));
}

void AppletUiProvider::createWindows() {
    if (_mainWindow) return;
    _bottomBar = std::make_unique<SessionFinisherBottomBar>(_options);
    _mainWindow = std::make_unique<MainWindow>(_theme, _options);
    _bottomBar->setPauseHandler([this] { _mainWindow->togglePause(); });
    if (_options.chatEnabled) {
        _bottomBar->setChatHandler([this] { _mainWindow->openToWrite(); });
        _mainWindow->setForwardHandler([this] {
            for (auto* const question : _questions) question->raise();
        });
    }
    if (_onOpenChat) _onOpenChat();
}

void AppletUiProvider::setOpenChatHandler(std::function<void()> handler) {
    _onOpenChat = std::move(handler);
}

IChatWindow* AppletUiProvider::getChatWindow() {
    createWindows();
    return _mainWindow.get();
}

void AppletUiProvider::setCloseable(Closeable* closeable) {
    later([this, closeable] {
        _bottomBar->setCloseable(closeable);
        _mainWindow->setCloseable(closeable);
    });
}

void AppletUiProvider::setTitle(const std::string& title) {
    later([this, title = QString::fromStdString(title)] {
        nameWindow(*_bottomBar, title);
        nameWindow(*_mainWindow, title);
    });
}

void AppletUiProvider::open(Dialog* dialog, bool bringsChatForward) {
    // Asked again, a question takes the former one's place: that one's countdown would answer it once more.
    for (auto* const other : std::set(_questions)) {
        if (other->metaObject() != dialog->metaObject()) continue;
        _questions.erase(other);
        other->blockSignals(true);
        dialog->replace(*other);
    }
    _questions.insert(dialog);
    QObject::connect(dialog, &QDialog::finished, &_context, [this, dialog](int answer) {
        // Who refuses a technician something is not shown what he has sent meanwhile.
        if (answer != QDialog::Accepted && qobject_cast<PermissionDialog*>(dialog)) _waitingPages.clear();
        _questions.erase(dialog);
        tellQuestions();
        deleteWithoutFocus(dialog);
    });
    tellQuestions();
    dialog->openOver(_mainWindow.get());
    if (bringsChatForward && _mainWindow->isVisible()) comeForward(*_mainWindow);
    dialog->show();
}

void AppletUiProvider::showProxyCredentialsDialog(const std::wstring&, const std::wstring&,
                                                  const std::string& description,
                                                  ProxyCredentialsDialog::ResultHandler onResult) {
    later([this, description, onResult] {
        qCDebug(category, "showProxyCredentialsDialog");
        _proxyDialog = new ProxyCredentialsDialog(onResult, _bottomBar.get());
        _proxyDialog->setProxyInfo(description);
        open(_proxyDialog, true);
    });
}

void AppletUiProvider::showUnattendedPermissionDialog(std::function<void(bool)> onResult) {
    later([=] { open(new UnattendedPermissionDialog(onResult, _bottomBar.get()), true); });
}

void AppletUiProvider::showRemoteControlPermissionDialog(const std::string& agentName,
                                                         std::function<void(bool, bool)> onResult) {
    later([=] { open(new RemoteControlPermissionDialog(agentName, onResult, _bottomBar.get()), true); });
}

void AppletUiProvider::showFileBrowserPermissionDialog(std::function<void(bool)> onResult) {
    later([=] { open(new FileBrowserPermissionDialog(onResult, _bottomBar.get()), true); });
}

void AppletUiProvider::showEndSessionConfirmationDialog(std::function<void(bool)> onResult) {
    createWindows();
    open(new EndSessionConfirmationDialog(onResult, _bottomBar.get()), false);
}

void AppletUiProvider::setQuestionsHandler(std::function<void(bool)> handler) {
    _onQuestions = std::move(handler);
}

void AppletUiProvider::withdrawQuestions() {
    later([this] {
        for (auto* const dialog : std::set(_questions)) {
            if (!qobject_cast<EndSessionConfirmationDialog*>(dialog)) withdraw(dialog);
        }
        tellQuestions();
    });
}

void AppletUiProvider::withdrawProxyQuestion() {
    later([this] {
        if (_questions.count(_proxyDialog) == 0) return;
        withdraw(_proxyDialog);
        tellQuestions();
    });
}

// Without an answer; but nobody who is typing one is interrupted.
void AppletUiProvider::withdraw(Dialog* dialog) {
    if (dialog == _proxyDialog && _proxyDialog->isBeingFilled()) {
        QTimer::singleShot(1000, dialog, [this, dialog] {
            withdraw(dialog);
            tellQuestions();
        });
        return;
    }
    _questions.erase(dialog);
    dialog->blockSignals(true);
    dialog->Dialog::done(QDialog::Rejected);
    deleteWithoutFocus(dialog);
}

void AppletUiProvider::tellQuestions() {
    if (_onQuestions) _onQuestions(!_questions.empty());
    showNextPage();
}

// The system would start a local program just as gladly as a browser.
void AppletUiProvider::openUrl(const std::string& url) {
    const auto address = QUrl::fromUserInput(QString::fromStdString(url));
    if (address.scheme() != "http" && address.scheme() != "https") {
        qCWarning(category, "Only web addresses are opened.");
        return;
    }
    later([this, address] {
        _waitingPages.push_back(address);
        showNextPage();
    });
}

// One at a time: each comes to the front, and a thousand would leave the customer nothing else.
void AppletUiProvider::showNextPage() {
    if (!_questions.empty() || _waitingPages.empty() || _pageRest.isActive()) return;
    const auto page = _waitingPages.front().toString(QUrl::FullyEncoded).toStdWString();
    _waitingPages.pop_front();
    _pageRest.start();
    common::util::openWebPage(page);
}

void AppletUiProvider::sharedScreenChanged(const DisplayChanged& change) {
    qCDebug(category) << "Screen share status:" << toString(change.state);
    auto screens = mapMonitorsToScreens(change.GetMonitorList());
    switch (change.state) {
        case ScreenShareState::CustomerPaused:
            _sharing.isOn = true;
            _sharing.isPaused = true;
            break;
        case ScreenShareState::CustomerResumed:
            _sharing.isOn = true;
            _sharing.isPaused = false;
            break;
        // Also comes when other screens are shared than before, which does not end a pause.
        case ScreenShareState::CustomerStarted:
        case ScreenShareState::TechnicianEnded:
            // A service that has shared nothing yet says so with a start of nothing.
            if (screens.empty()) return;
            _sharing.isOn = true;
            break;
        case ScreenShareState::TechnicianStarted:
        case ScreenShareState::CustomerEnded:
            _sharing = {};
            break;
        default:
            return;
    }
    if (!screens.empty()) _sharing.screens = std::move(screens);
    showSharing();
}

// At once, and not in its turn: the customer's own pause is seen here too, and the way to it.
void AppletUiProvider::showSharing() {
    createWindows();
    if (_sharing.isPaused) _waitingPages.clear();
    using Status = MainWindow::ScreenSharingStatus;
    const bool isSeen = _sharing.isOn && !_sharing.isPaused;
    _mainWindow->setScreenSharingStatus(isSeen          ? Status::Started
                                        : _sharing.isOn ? Status::Paused
                                                        : Status::Stopped);
    _bottomBar->showSharing(_sharing.isOn, _sharing.isPaused);
    _frames.updateScreenRects(isSeen ? _sharing.screens : decltype(_sharing.screens)());
}

void AppletUiProvider::showScreenSharingPaused() {
    _sharing.isPaused = true;
    showSharing();
}

void AppletUiProvider::enableScreenSharingButton() {
    _sharing.isOn = true;
    showSharing();
}

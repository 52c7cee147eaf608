#include "widgets/AppletUiProvider.h"

#include <algorithm>

#include <QApplication>
#include <QLineEdit>
#include <QLoggingCategory>
#include <QScreen>
#include <QTimer>

#include "system/ProgramStart.h"
#include "widgets/Foreground.h"
#include "widgets/OthersWork.h"
#include "widgets/Texts.h"
#include "widgets/dialogs/EndSessionConfirmationDialog.h"
#include "widgets/dialogs/PermissionDialogs.h"
#include "widgets/sharing/InFront.h"
#include "wingdi.h"

using interprocess::ipcmessages::DisplayChanged;
using interprocess::ipcmessages::TechnicianAccess;
using namespace std::chrono_literals;

namespace {

Q_LOGGING_CATEGORY(category, "AppletUiProvider")

constexpr int pageRestMs = 2000;
// Nobody waits for more, and browsers open no longer addresses. Without limits they fill the memory.
constexpr std::size_t mostWaitingPages = 50, longestAddress = 10'000;
// Whoever went and came again and again would take the buttons from under the customer's mouse.
constexpr int departureMs = 5000;
constexpr int framesRestMs = 1000;
constexpr int pauseMs = 800;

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

// Until the keyboard is elsewhere, when a window has closed.
constexpr int keyboardMovesMs = 1000;

// A window that goes with the keyboard has Qt look for the next one, and not find that which the window
// manager has chosen: keys would be lost.
void deleteWithoutFocus(Dialog* dialog) {
    QTimer::singleShot(keyboardMovesMs, dialog, &QObject::deleteLater);
}

} // namespace

AppletUiProvider::AppletUiProvider(const AppletUiOptions& options)
    : _options(options), _theme(UiTheme::loaded(), UiTheme::defaults()) {
    QApplication::setPalette(ThemeController(UiTheme::defaults(), UiTheme::defaults()).palette());
    _pageRest.setSingleShot(true);
    _pageRest.setInterval(pageRestMs);
    QObject::connect(&_pageRest, &QTimer::timeout, &_context, [this] { showNextPage(); });
    _departure.setSingleShot(true);
    _departure.setInterval(departureMs);
    QObject::connect(&_departure, &QTimer::timeout, &_context, [this] { show(); });
    _framesRest.setSingleShot(true);
    _framesRest.setInterval(framesRestMs);
    QObject::connect(&_framesRest, &QTimer::timeout, &_context, [this] { showFrames(); });
    _pause.setSingleShot(true);
    _pause.setInterval(pauseMs);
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
    _bottomBar->setPauseHandler([this] { togglePause(); });
    _mainWindow->setPauseHandler([this] { togglePause(); });
    if (_options.chatEnabled) _bottomBar->setChatHandler([this] { _mainWindow->openToWrite(); });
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

void AppletUiProvider::open(Dialog* dialog) {
    // Asked again, a question takes the former one's place: that one's countdown would answer it once more.
    for (auto* const other : std::set(_questions)) {
        if (other->metaObject() != dialog->metaObject()) continue;
        _questions.erase(other);
        other->blockSignals(true);
        dialog->replace(*other);
    }
    _questions.insert(dialog);
    QObject::connect(dialog, &QDialog::finished, &_context, [this, dialog](int answer) {
        // Who refuses a technician something, or leaves, is not shown what he has sent meanwhile.
        const bool isNo = answer == QDialog::Accepted
                              ? qobject_cast<EndSessionConfirmationDialog*>(dialog) != nullptr
                              : qobject_cast<PermissionDialog*>(dialog) != nullptr;
        if (isNo) _waitingPages.clear();
        _questions.erase(dialog);
        tellQuestions();
        deleteWithoutFocus(dialog);
        if (_options.chatEnabled) return;
        QTimer::singleShot(keyboardMovesMs, _bottomBar.get(), [this] { _bottomBar->offerKeyboard(); });
    });
    tellQuestions();
    keepInFront(*dialog);
    dialog->openOver(_mainWindow.get());
    // Whoever is typing goes on there, unless they have asked for it.
    dialog->setAttribute(Qt::WA_ShowWithoutActivating, !qobject_cast<EndSessionConfirmationDialog*>(dialog));
    if (_mainWindow->isVisible()) comeForward(*_mainWindow);
    dialog->show();
    // Above full-screen programs, too.
    SetWindowPos(reinterpret_cast<HWND>(dialog->winId()), HWND_TOPMOST, 0, 0, 0, 0,
                 SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
}

void AppletUiProvider::showProxyCredentialsDialog(const std::wstring& refusedUser, const std::wstring&,
                                                  const std::string& description,
                                                  ProxyCredentialsDialog::ResultHandler onResult) {
    later([=] {
        qCDebug(category, "showProxyCredentialsDialog");
        const auto answer = [=](bool isCancelled, const auto& user, const auto& password) {
            // Perhaps somebody else has to be asked first.
            if (isCancelled) {
                _mainWindow->offerProxyQuestion(
                    [=] { showProxyCredentialsDialog(refusedUser, {}, description, onResult); });
            }
            onResult(isCancelled, user, password);
        };
        _mainWindow->offerProxyQuestion({});
        _proxyDialog = new ProxyCredentialsDialog(answer, _bottomBar.get());
        _proxyDialog->setProxyInfo(description);
        if (!refusedUser.empty()) _proxyDialog->setRefusedUser(refusedUser);
        open(_proxyDialog);
        // It takes mouse and keys from who helps, and nobody may be there to answer.
        auto* const patience = new QTimer(_proxyDialog);
        QObject::connect(patience, &QTimer::timeout, _proxyDialog, [this, dialog = _proxyDialog] {
            if (_access.isThere) dialog->reject();
        });
        for (auto* const entry : _proxyDialog->findChildren<QLineEdit*>())
            QObject::connect(entry, &QLineEdit::textEdited, patience, [patience] { patience->start(); });
        patience->start(1min);
    });
}

void AppletUiProvider::showUnattendedPermissionDialog(const std::string& agentName,
                                                      std::function<void(bool, bool)> onResult) {
    later([=] { open(new UnattendedPermissionDialog(agentName, onResult, _bottomBar.get())); });
}

void AppletUiProvider::showRemoteControlPermissionDialog(const std::string& agentName, bool isSilenceNo,
                                                         std::function<void(bool, bool)> onResult) {
    later(
        [=] { open(new RemoteControlPermissionDialog(agentName, isSilenceNo, onResult, _bottomBar.get())); });
}

void AppletUiProvider::showFileBrowserPermissionDialog(const std::string& agentName,
                                                       std::function<void(bool, bool)> onResult) {
    later([=] { open(new FileBrowserPermissionDialog(agentName, onResult, _bottomBar.get())); });
}

void AppletUiProvider::showEndSessionConfirmationDialog(std::function<void(bool)> onResult) {
    createWindows();
    if (_mainWindow->isOver()) return onResult(true);
    auto* const question =
        new EndSessionConfirmationDialog(onResult, _bottomBar.get(), _mainWindow->isAnyFileUnderWay());
    if (_mainWindow->isVisible()) bringCustomerTo(*_mainWindow);
    open(question);
}

void AppletUiProvider::setQuestionsHandler(std::function<void(bool)> handler) {
    _onQuestions = std::move(handler);
}

void AppletUiProvider::withdrawQuestions() {
    later([this] {
        _mainWindow->offerProxyQuestion({});
        for (auto* const dialog : std::set(_questions)) {
            if (!qobject_cast<EndSessionConfirmationDialog*>(dialog)) withdraw(dialog);
        }
        tellQuestions();
    });
}

void AppletUiProvider::withdrawProxyQuestion() {
    later([this] {
        _mainWindow->offerProxyQuestion({});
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
    if (url.size() > longestAddress) return;
    const auto address = QUrl::fromUserInput(QString::fromStdString(url));
    if (address.scheme() != "http" && address.scheme() != "https") {
        qCWarning(category, "Only web addresses are opened.");
        return;
    }
    if (_access.isRefused || _waitingPages.size() >= mostWaitingPages) return;
    _waitingPages.push_back(address);
    later([this] { showNextPage(); });
}

// One at a time: each comes to the front, and a thousand would leave the customer nothing else.
void AppletUiProvider::showNextPage() {
    if (!_questions.empty() || _waitingPages.empty() || _pageRest.isActive()) return;
    const auto page = _waitingPages.front().toString(QUrl::FullyEncoded).toStdWString();
    _waitingPages.pop_front();
    _pageRest.start();
    common::util::openWebPage(page);
}

void AppletUiProvider::showAccess(const TechnicianAccess& access) {
    if (_access.isThere && !access.isThere) {
        if (!_access.isRefused) _departure.start();
        // Nobody could pause them now.
        _waitingPages.clear();
    }
    _access = access;
    show();
}

void AppletUiProvider::showMonitors(const DisplayChanged& change) {
    _monitors = mapMonitorsToScreens(change.GetMonitorList());
    showFrames();
}

// A technician can look for less than a moment. The frame stays until somebody can have seen it, but not
// where the customer has paused.
void AppletUiProvider::showFrames() {
    const auto seen = _access.seesScreen && !_access.isRefused ? _monitors : decltype(_monitors)();
    if (std::exchange(_seen, seen) != seen) _framesRest.start();
    if (_access.isRefused || !_framesRest.isActive()) _framed.clear();
    for (const auto& [id, place] : seen) _framed[id] = place;
    _frames.updateScreenRects(_framed);
}

void AppletUiProvider::setPauseHandler(std::function<void(bool)> handler) {
    _onPause = std::move(handler);
}

// What the customer has just said is seen before anybody answers.
void AppletUiProvider::togglePause() {
    // Who presses twice to make sure has not taken it back.
    if (_pause.isActive()) return;
    _access.isRefused = !_access.isRefused;
    if (_access.isRefused) _pause.start();
    if (_onPause) _onPause(_access.isRefused);
    show();
}

// At once, and not in its turn: the way to a pause is seen here, too.
void AppletUiProvider::show() {
    createWindows();
    if (_access.isRefused) _waitingPages.clear();
    auto access = _access;
    access.isThere |= _departure.isActive();
    _mainWindow->showAccess(access);
    _bottomBar->showAccess(access);
    showFrames();
}

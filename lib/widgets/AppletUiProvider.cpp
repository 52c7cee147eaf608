#include "widgets/AppletUiProvider.h"

#include <algorithm>

#include <QAbstractButton>
#include <QApplication>
#include <QLineEdit>
#include <QLoggingCategory>
#include <QScreen>
#include <QTimer>
#include <QWindow>

#include "screen/input/CustomersPlace.h"
#include "system/ProgramStart.h"
#include "widgets/Foreground.h"
#include "widgets/OthersWork.h"
#include "widgets/Texts.h"
#include "widgets/WritingPlace.h"
#include "widgets/dialogs/EndSessionConfirmationDialog.h"
#include "widgets/dialogs/PermissionDialogs.h"
#include "widgets/sharing/InFront.h"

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
// Long enough to read a question and to answer it.
constexpr int answerMs = 10'000;
constexpr int framesRestMs = 1000;
constexpr int lookMs = 1000;
constexpr auto longestTurn = 1min;
// A click that comes sooner was meant for what was there before.
constexpr int unreadMs = 800, unreadNewsMs = 3000;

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
// manager has chosen: keys would be lost. And its place stays free until everybody has seen that it is gone:
// a click that was on its way answers no other question.
void deleteUnseen(Dialog* dialog) {
    QTimer::singleShot(unreadNewsMs, dialog, &QObject::deleteLater);
}

} // namespace

AppletUiProvider::AppletUiProvider(const AppletUiOptions& options)
    : _options(options), _theme(UiTheme::loaded(), UiTheme::defaults()) {
    // Nobody else chooses how a question looks.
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
    _looks.setInterval(lookMs);
    QObject::connect(&_looks, &QTimer::timeout, &_context, [this] { lookForReach(); });
    later([this] { createWindows(); });
}

// Others may come in the place of these windows, and the technician go on: a click in the last moment counts,
// also one that has only begun.
AppletUiProvider::~AppletUiProvider() {
    if (!_mainWindow) return;
    QCoreApplication::processEvents();
    for (auto* const button : {_bottomBar->findChild<QAbstractButton*>("pauseButton"),
                               _mainWindow->findChild<QAbstractButton*>("pauseSession")}) {
        if (button->isDown()) button->click();
    }
}

void AppletUiProvider::later(std::function<void()> work) {
    doForOthers(&_context, std::move(work));
}

void AppletUiProvider::createWindows() {
    if (_mainWindow) return;
    _bottomBar = std::make_unique<SessionFinisherBottomBar>(_options);
    _mainWindow = std::make_unique<MainWindow>(_theme, _options);
    _bottomBar->setPauseHandler([this] { togglePause(); });
    _mainWindow->setPauseHandler([this] { togglePause(); });
    _bottomBar->installEventFilter(this);
    _mainWindow->installEventFilter(this);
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
    QDeadlineTimer turn(longestTurn);
    // Asked again, a question takes the former one's place: that one's countdown would answer it once more.
    for (auto* const other : std::set(_questions)) {
        if (other->metaObject() != dialog->metaObject()) continue;
        if (other->isVisible()) turn = {};
        _questions.erase(other);
        other->blockSignals(true);
        other->deleteLater();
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
        deleteUnseen(dialog);
        // Without a chat, the bar is all that the keyboard can pause and end with.
        if (_options.chatEnabled) return;
        QTimer::singleShot(keyboardMovesMs, _bottomBar.get(), [this] { comeForward(*_bottomBar); });
    });
    tellQuestions();
    keepInFront(*dialog);
    dialog->openOver(_mainWindow.get());
    showInTurn(dialog, turn);
}

// Who is on the way to "Yes" at another client's question would say it to a technician's here, and who writes
// in the chat would go on in the question. But they may have gone away from the first, or write for long.
void AppletUiProvider::showInTurn(Dialog* dialog, QDeadlineTimer end) {
    if (_questions.count(dialog) == 0) return;
    auto* const permission = qobject_cast<PermissionDialog*>(dialog);
    // A file's name, or a password.
    const bool isInField = qobject_cast<QLineEdit*>(QApplication::focusWidget()) && _hand.isInUse();
    const bool isWriting = isInField || _mainWindow->isWriting();
    if (permission && isWriting) permission->expectWriter();
    if (permission && (isAskedElsewhere() || isWriting) && !end.hasExpired())
        return QTimer::singleShot(lookMs / 5, dialog, [this, dialog, end] { showInTurn(dialog, end); });
    // Who fills in a form elsewhere would answer with its last keys, also where a technician has just taken
    // the keyboard from it. The end is what they have asked for.
    const bool isWanted = qobject_cast<EndSessionConfirmationDialog*>(dialog);
    auto& place = WritingPlace::get();
    const bool isElsewhere = isOthersInUse() || !place.isHere();
    if (!isWanted) place.note();
    dialog->setAttribute(Qt::WA_ShowWithoutActivating, !isWanted && isElsewhere);
    if (_mainWindow->isVisible()) comeForward(*_mainWindow);
    dialog->show();
    // Where the desktop is being shown, new windows stay hidden.
    QTimer::singleShot(lookMs, dialog, [dialog] {
        if (dialog->isVisible() && !dialog->windowHandle()->isExposed() && !isOthersInUse())
            bringCustomerTo(*dialog);
    });
}

// It goes when somebody else helps by now. But technicians who take turns, and both wait for an answer, must
// keep nobody from giving one.
void AppletUiProvider::ask(PermissionDialog* dialog, const std::string& agentName) {
    QObject::connect(dialog, &PermissionDialog::touched, &_context, [this, dialog] {
        // The key that closes it comes to it once more.
        _isSomebodyThere |= _questions.count(dialog) > 0;
    });
    QObject::connect(dialog, &QDialog::finished, &_context, [this] { _isSomebodyThere = false; });
    if (_isSomebodyThere && qobject_cast<RemoteControlPermissionDialog*>(dialog)) dialog->waitForAnswer();
    open(dialog);
    auto* const watch = new QTimer(dialog);
    QObject::connect(
        watch, &QTimer::timeout, &_context, [this, dialog, agentName, end = QDeadlineTimer(answerMs)] {
            const bool isForOther = !_access.technician.empty() && _access.technician != agentName;
            if (!isForOther || (_access.isAnswerDue && !end.hasExpired()) || !_questions.count(dialog))
                return;
            withdraw(dialog);
            tellQuestions();
        });
    watch->start(lookMs);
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
    later([=] { ask(new UnattendedPermissionDialog(agentName, onResult, _bottomBar.get()), agentName); });
}

void AppletUiProvider::showRemoteControlPermissionDialog(const std::string& agentName,
                                                         std::function<void(bool, bool)> onResult) {
    later([=] {
        ask(new RemoteControlPermissionDialog(agentName, onResult, _bottomBar.get()), agentName);
        show();
    });
}

void AppletUiProvider::showFileBrowserPermissionDialog(const std::string& agentName,
                                                       std::function<void(bool, bool)> onResult) {
    later([=] { ask(new FileBrowserPermissionDialog(agentName, onResult, _bottomBar.get()), agentName); });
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
    deleteUnseen(dialog);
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
    if (_access.isPaused || _waitingPages.size() >= mostWaitingPages) return;
    _waitingPages.push_back(address);
    later([this] { showNextPage(); });
}

// One at a time: each comes to the front, and a thousand would leave the customer nothing else.
void AppletUiProvider::showNextPage() {
    if (!_questions.empty() || _waitingPages.empty() || _pageRest.isActive()) return;
    // Whoever is typing a password would go on in the page.
    if (_hand.isInUse() || customersplace::isTrayInUse(_hand)) return _pageRest.start();
    const auto page = _waitingPages.front().toString(QUrl::FullyEncoded).toStdWString();
    _waitingPages.pop_front();
    _pageRest.start();
    common::util::openWebPage(page);
}

void AppletUiProvider::showAccess(const TechnicianAccess& access) {
    if (_access.isThere && !access.isThere) {
        if (!_access.isPaused) _departure.start();
        // Nobody could pause them now.
        _waitingPages.clear();
    }
    // Whoever has said no in another client, or goes for "Pause" while others begin to help, has not read
    // "Resume".
    const bool isOther =
        access.isPaused && !_access.technician.empty() && access.technician != _access.technician;
    if (access.isThere && (access.isPaused != _access.isPaused || isOther)) _unread.begin(unreadNewsMs);
    if (access.technician != _access.technician) _handOver.begin(unreadNewsMs);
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
    const auto seen = _access.seesScreen && !_access.isPaused ? _monitors : decltype(_monitors)();
    if (std::exchange(_seen, seen) != seen) _framesRest.start();
    if (_access.isPaused || !_framesRest.isActive()) _framed.clear();
    for (const auto& [id, place] : seen) _framed[id] = place;
    _frames.updateScreenRects(_framed);
}

void AppletUiProvider::setPauseHandler(std::function<void(bool)> handler) {
    _onPause = std::move(handler);
}

void AppletUiProvider::setReachHandler(std::function<void()> handler) {
    _onInReach = std::move(handler);
}

// Where no technician is, nobody has to be paused.
void AppletUiProvider::lookForReach() {
    if (_options.chatEnabled) _bottomBar->showNews(_mainWindow->lookForNews());
    if (_onInReach && (!_access.isThere || _bottomBar->staysInReach())) _onInReach();
    // Not before: it may last for no more than this moment.
    comeToFront();
}

// Whoever finds a technician there already has the bar before anything happens.
bool AppletUiProvider::eventFilter(QObject* window, QEvent* event) {
    // A line from the technician brings the chat forward, from behind what the customer works with.
    const bool comesForward = event->type() == QEvent::ZOrderChange && window == _mainWindow.get();
    const bool comesUnderMouse = event->type() == QEvent::Move;
    if (comesForward || comesUnderMouse || (event->type() == QEvent::Show && !event->spontaneous()))
        _unread.begin(unreadMs);
    // One that begins at the taskbar is there without being painted.
    const bool isAtTaskbar = event->type() == QEvent::Show && _mainWindow->isMinimized();
    if ((event->type() == QEvent::Paint || isAtTaskbar) && !_looks.isActive()) _looks.start();
    return false;
}

// What the customer has just said is seen before anybody answers.
void AppletUiProvider::togglePause() {
    // A click that was on its way to what lay there before takes no pause back, nor does who clicks on there.
    const bool isUnread = _access.isPaused && !_unread.isOver();
    // Nor does a second click of somebody who makes sure.
    _unread.begin(unreadMs);
    // But a hand-over can pause by itself, under a click that was to do so.
    if (isUnread && _handOver.isOver()) return;
    _access.isPaused = isUnread || !_access.isPaused;
    if (_onPause) _onPause(_access.isPaused);
    show();
}

// At once, and not in its turn: the way to a pause is seen here, too.
void AppletUiProvider::show() {
    createWindows();
    if (_access.isPaused) _waitingPages.clear();
    // It must not look as if silence would let somebody in whom it doesn't.
    for (auto* const question : _questions) {
        if (auto* const control = qobject_cast<RemoteControlPermissionDialog*>(question))
            control->setSilenceYes(!_access.isPaused && !_access.isRefused);
    }
    auto access = _access;
    access.isThere |= _departure.isActive();
    _mainWindow->showAccess(access);
    _bottomBar->showAccess(access);
    showFrames();
}

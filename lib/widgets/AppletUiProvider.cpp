#include "widgets/AppletUiProvider.h"

#include <algorithm>

#include <QApplication>
#include <QClipboard>
#include <QLineEdit>
#include <QLoggingCategory>
#include <QScreen>
#include <QTimer>
#include <QUrl>

#include "system/ProgramStart.h"
#include "text/Url.h"
#include "widgets/Foreground.h"
#include "widgets/IncomingWork.h"
#include "widgets/dialogs/EndSessionConfirmationDialog.h"
#include "widgets/dialogs/PermissionDialogs.h"
#include "wingdi.h"

using interprocess::ipcmessages::DisplayChanged;
using interprocess::ipcmessages::TechnicianAccess;
using namespace std::chrono_literals;

namespace {

Q_LOGGING_CATEGORY(category, "AppletUiProvider")

// Each web page opens in front of the customer's work. A technician who sends a thousand gets a few of them.
constexpr int pageRestMs = 2000;
// A customer who presses "Pause" twice to make sure has not resumed. A pause counts at once, always.
constexpr int yesAfterMs = 500;
// After a window has closed, another one has the keyboard within this time.
constexpr auto keyboardMoves = 1s;
// The question for a proxy's password closes after this time without a key, if a technician is there: they
// can't work while it is open, and the customer may be away.
constexpr auto proxyQuestionPatience = 1min;

// The main process tells the monitors' places in physical pixels. Qt places windows in scaled ones.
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

// A window without a title shows the program's name. Qt does not tell that name to screen readers.
void nameWindow(QWidget& window, const QString& title) {
    window.setWindowTitle(title);
    window.setAccessibleName(title.isEmpty() ? QGuiApplication::applicationDisplayName() : title);
}

} // namespace

AppletUiProvider::AppletUiProvider(const AppletUiOptions& options)
    : _options(options), _theme(UiTheme::loaded(), UiTheme::defaults()) {
    QApplication::setPalette(ThemeController(UiTheme::defaults(), UiTheme::defaults()).palette());
    doIncoming(&_context, [this] { createWindows(); });
}

AppletUiProvider::~AppletUiProvider() = default;

void AppletUiProvider::createWindows() {
    if (_mainWindow) return;
    _bottomBar = std::make_unique<SessionFinisherBottomBar>(_options);
    _mainWindow = std::make_unique<MainWindow>(_theme, _options);
    _bottomBar->setPauseHandler([this] { togglePause(); });
    _mainWindow->setPauseHandler([this] { togglePause(); });
    if (_options.chatEnabled) _bottomBar->setChatHandler([this] { _mainWindow->openToWrite(); });
}

IChatWindow* AppletUiProvider::getChatWindow() {
    createWindows();
    return _mainWindow.get();
}

void AppletUiProvider::setCloseable(Closeable* closeable) {
    doIncoming(&_context, [this, closeable] {
        _bottomBar->setCloseable(closeable);
        _mainWindow->setCloseable(closeable);
    });
}

void AppletUiProvider::setTitle(const std::string& title) {
    doIncoming(&_context, [this, title = QString::fromStdString(title)] {
        nameWindow(*_bottomBar, title);
        nameWindow(*_mainWindow, title);
    });
}

template <typename Question, typename ResultHandler>
bool AppletUiProvider::isOpen(const std::string& subject, const ResultHandler& onResult) {
    for (auto* const each : std::vector(_questions)) {
        auto* const question = qobject_cast<Question*>(each);
        if (!question) continue;
        if (question->isFor(subject)) return question->setResultHandler(onResult), true;
        withdraw(question);
    }
    return false;
}

template <typename Question, typename... Details>
void AppletUiProvider::ask(const PermissionDialog::ResultHandler& onResult, const std::string& agentName,
                           Details... details) {
    doIncoming(&_context, [=] {
        if (!isOpen<Question>(agentName, onResult))
            open(new Question(agentName, details..., onResult, _bottomBar.get()));
    });
}

void AppletUiProvider::open(Dialog* question) {
    // The customer's own question comes before those of a technician.
    const bool isCustomers = qobject_cast<EndSessionConfirmationDialog*>(question);
    _questions.insert(isCustomers ? _questions.begin() : _questions.end(), question);
    QObject::connect(question, &QDialog::finished, &_context, [this, question] {
        withdraw(question);
        showQuestion();
        if (_options.chatEnabled) return;
        QTimer::singleShot(keyboardMoves, &_context, [this] { _bottomBar->offerKeyboard(); });
    });
    showQuestion();
}

void AppletUiProvider::withdraw(Dialog* question) {
    const auto* const proxy = qobject_cast<ProxyCredentialsDialog*>(question);
    if (proxy && proxy->isBeingFilled()) return;
    _questions.erase(std::remove(_questions.begin(), _questions.end(), question), _questions.end());
    question->blockSignals(true);
    question->hide();
    // If the question went while it has the keyboard, Qt would lose what the customer types just then.
    QTimer::singleShot(keyboardMoves, question, &QObject::deleteLater);
}

void AppletUiProvider::withdrawAll(const std::function<bool(const Dialog*)>& isMeant) {
    for (auto* const question : std::vector(_questions))
        if (isMeant(question)) withdraw(question);
    showQuestion();
}

void AppletUiProvider::showQuestion() {
    if (_onQuestions) _onQuestions(!_questions.empty());
    if (_questions.empty()) return;
    for (auto* const other : _questions)
        if (other != _questions.front()) other->hide();
    auto& question = *_questions.front();
    if (question.isVisible()) return question.raise();
    const bool isCustomers = qobject_cast<EndSessionConfirmationDialog*>(&question);
    question.setAttribute(Qt::WA_ShowWithoutActivating, !isCustomers && isTextBeingWritten());
    keepInFront(question);
    if (_mainWindow->isVisible()) {
        comeForward(*_mainWindow);
        question.adjustSize();
        question.move(_mainWindow->geometry().center() - question.rect().center());
    }
    question.show();
    // Qt's own flag would leave the question behind full-screen programs.
    SetWindowPos(reinterpret_cast<HWND>(question.winId()), HWND_TOPMOST, 0, 0, 0, 0,
                 SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
}

bool AppletUiProvider::isTextBeingWritten() const {
    if (isCustomerElsewhere()) return true;
    const auto* const window = QApplication::activeWindow();
    return window == _mainWindow.get() ? _mainWindow->hasDraft() : window && window != _bottomBar.get();
}

void AppletUiProvider::showProxyCredentialsDialog(const std::wstring& refusedUser,
                                                  const std::string& description,
                                                  ProxyCredentialsDialog::ResultHandler onResult) {
    doIncoming(&_context, [=] {
        qCDebug(category, "showProxyCredentialsDialog");
        const auto answer = [=](bool isCancelled, const auto& user, const auto& password) {
            // The customer may have to look for the password first.
            if (isCancelled) {
                _mainWindow->offerProxyQuestion(
                    [=] { showProxyCredentialsDialog(refusedUser, description, onResult); });
            }
            onResult(isCancelled, user, password);
        };
        _mainWindow->offerProxyQuestion({});
        if (isOpen<ProxyCredentialsDialog>(description, answer)) return;
        auto* const dialog = new ProxyCredentialsDialog(answer, _bottomBar.get());
        dialog->setProxyInfo(description);
        if (!refusedUser.empty()) dialog->setRefusedUser(refusedUser);
        open(dialog);
        auto* const patience = new QTimer(dialog);
        QObject::connect(patience, &QTimer::timeout, dialog, [this, dialog] {
            if (_access.isThere) dialog->reject();
        });
        for (auto* const entry : dialog->findChildren<QLineEdit*>())
            QObject::connect(entry, &QLineEdit::textEdited, patience, [patience] { patience->start(); });
        patience->start(proxyQuestionPatience);
    });
}

void AppletUiProvider::showUnattendedPermissionDialog(const std::string& agentName,
                                                      std::function<void(bool, bool)> onResult) {
    ask<UnattendedPermissionDialog>(onResult, agentName);
}

void AppletUiProvider::showRemoteControlPermissionDialog(const std::string& agentName, bool isSilenceNo,
                                                         std::function<void(bool, bool)> onResult) {
    ask<RemoteControlPermissionDialog>(onResult, agentName, isSilenceNo);
}

void AppletUiProvider::showFileBrowserPermissionDialog(const std::string& agentName,
                                                       std::function<void(bool, bool)> onResult) {
    ask<FileBrowserPermissionDialog>(onResult, agentName);
}

void AppletUiProvider::showEndSessionConfirmationDialog(std::function<void(bool)> onResult) {
    createWindows();
    if (_mainWindow->isOver()) return onResult(true);
    if (!_questions.empty() && qobject_cast<EndSessionConfirmationDialog*>(_questions.front()))
        return showQuestion();
    if (_mainWindow->isVisible()) bringCustomerTo(*_mainWindow);
    open(new EndSessionConfirmationDialog(onResult, _bottomBar.get(), _mainWindow->isAnyFileUnderWay()));
}

void AppletUiProvider::setQuestionsHandler(std::function<void(bool)> handler) {
    _onQuestions = std::move(handler);
}

void AppletUiProvider::withdrawQuestions() {
    doIncoming(&_context, [this] {
        _mainWindow->offerProxyQuestion({});
        withdrawAll([](const auto* question) {
            return !qobject_cast<const EndSessionConfirmationDialog*>(question);
        });
    });
}

void AppletUiProvider::withdrawProxyQuestion() {
    doIncoming(&_context, [this] {
        _mainWindow->offerProxyQuestion({});
        withdrawAll(
            [](const auto* question) { return qobject_cast<const ProxyCredentialsDialog*>(question); });
    });
}

// Windows would start a program if the technician sent its path in place of a web address.
void AppletUiProvider::openUrl(const std::string& url) {
    if (!common::util::opensInBrowser(url)) {
        qCWarning(category, "Only web addresses are opened.");
        return;
    }
    if (_access.isRefused || !_nextPage.hasExpired()) return;
    _nextPage.setRemainingTime(pageRestMs);
    const QUrl address(QString::fromStdString(url));
    common::util::openWebPage(address.toString(QUrl::FullyEncoded).toStdWString());
}

void AppletUiProvider::setClipboardHandler(std::function<void()> handler) {
    QObject::connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, &_context, std::move(handler));
}

void AppletUiProvider::showAccess(const TechnicianAccess& access) {
    _access = access;
    show();
}

void AppletUiProvider::showMonitors(const DisplayChanged& change) {
    _monitors = mapMonitorsToScreens(change.GetMonitorList());
    showFrames();
}

void AppletUiProvider::showFrames() {
    _frames.updateScreenRects(_access.seesScreen && !_access.isRefused ? _monitors : decltype(_monitors)());
}

void AppletUiProvider::setPauseHandler(std::function<void(bool)> handler) {
    _onPause = std::move(handler);
}

void AppletUiProvider::togglePause() {
    if (_access.isRefused && !_nextYes.hasExpired()) return;
    _access.isRefused = !_access.isRefused;
    if (_onPause) _onPause(_access.isRefused);
    // The customer has answered this question, too, by the pause or its end.
    withdrawAll(
        [](const auto* question) { return qobject_cast<const RemoteControlPermissionDialog*>(question); });
    show();
    _nextYes.setRemainingTime(yesAfterMs);
}

// Shown at once and not behind incoming work, since the customer may be looking for the "Pause" button.
void AppletUiProvider::show() {
    createWindows();
    _mainWindow->showAccess(_access);
    _bottomBar->showAccess(_access);
    showFrames();
}

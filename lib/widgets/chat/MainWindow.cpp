#include "widgets/chat/MainWindow.h"

#include <algorithm>
#include <utility>

#include <QCloseEvent>
#include <QGuiApplication>
#include <QHBoxLayout>
#include <QScreen>
#include <QScrollBar>
#include <QVBoxLayout>

#include "widgets/Appearance.h"
#include "widgets/Drawing.h"
#include "widgets/Foreground.h"
#include "widgets/IncomingWork.h"
#include "widgets/Room.h"
#include "widgets/Texts.h"
#include "widgets/chat/ChatText.h"

namespace {

constexpr int lowestWindow = 400;
constexpr QSize iconSize(16, 16);
constexpr QSize logoSize(100, 42);
constexpr int scrollDelayMs = 100;

} // namespace

MainWindow::MainWindow(const ThemeController& theme, const AppletUiOptions& options)
    : _theme(theme),
      _options(options),
      _pauseIcon(renderSvgIcon(theme.asset("Chat.Pause"), devicePixelRatioF(), iconSize)),
      _resumeIcon(renderSvgIcon(theme.asset("Chat.Resume"), devicePixelRatioF(), iconSize)),
      _pauseButton(createButton("pauseSession", tr("QMSG_PAUSE_BUTTON"), _pauseIcon)),
      _endButton(createButton("endSession", tr("QMSG_ENDSESSIONBUTTON"),
                              renderSvgIcon(theme.asset("Chat.EndSession"), devicePixelRatioF(), iconSize))),
      _scrollArea(new QScrollArea(this)),
      _messages(new ChatMessageContainerWidget(options, theme, _scrollArea)),
      _lastStop(_scrollArea),
      _proxyQuestion(new QPushButton(fill(tr("QMSG_PROXY_TITLE"), {{}}).trimmed(), this)),
      _input(new ChatUserInputWidget(theme, this)) {
    setObjectName("MainWindow");
    setPalette(theme.palette());
    setWindowTitle(tr("QMSG_ATTENDED_CHAT_TITLE"));
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    setWindowFlag(Qt::WindowMinimizeButtonHint, true);
    // The sharing bar would cover the lower end of a maximised window.
    setWindowFlag(Qt::WindowMaximizeButtonHint, false);
    setFixedWidth(appearance::chatWidth);
    setMinimumHeight(lowestWindow);
    resize(appearance::chatWidth, lowestWindow);

    _pauseButton->setEnabled(false);
    takeDoubleClickForOne(*_pauseButton);
    connect(_pauseButton, &QToolButton::clicked, this, [this] {
        if (_onPause) _onPause();
    });
    connect(_endButton, &QToolButton::clicked, this, [this] { endSession(); });
    // As wide as the longer one of its two texts, so that the button beside it does not move.
    const auto width = [&](const QString& text) {
        return _pauseButton->fontMetrics().horizontalAdvance(text);
    };
    const int widest = std::max({width(tr("QMSG_PAUSE_BUTTON")), width(tr("QMSG_RESUME_BUTTON"))});
    _pauseButton->setMinimumWidth(widest + 16);

    _scrollArea->setObjectName("messageScrollArea");
    // The frame shows only while the keyboard scrolls.
    _scrollArea->setFrameStyle(QFrame::Box | QFrame::Plain);
    _scrollArea->setLineWidth(2);
    _scrollArea->setFocusPolicy(Qt::TabFocus);
    _scrollArea->installEventFilter(this);
    _scrollArea->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    _scrollArea->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    _scrollArea->setWidgetResizable(true);
    _scrollArea->setAccessibleName(windowTitle());
    auto palette = _scrollArea->palette();
    palette.setColor(QPalette::Window, theme.color("Chat.MessageBoxBackground"));
    _scrollArea->setPalette(palette);
    _scrollArea->setAutoFillBackground(true);
    _scrollArea->setWidget(_messages);
    _messages->itemAddedHandler = [this](auto type) { onItemAdded(type); };
    _messages->iconClickedHandler = [this] {
        if (_options.chatEnabled) return openToWrite();
        if (_onProxyQuestion) _proxyQuestion->click();
    };
    _scrollTimer.setSingleShot(true);
    auto* const bar = _scrollArea->verticalScrollBar();
    connect(&_scrollTimer, &QTimer::timeout, this, [=] { bar->setValue(bar->maximum()); });
    // The chat's end stays in sight when a long message grows, or the window shrinks.
    connect(bar, &QScrollBar::valueChanged, this, [=](int value) { _isAtEnd = value == bar->maximum(); });
    connect(bar, &QScrollBar::rangeChanged, this, [=](int, int end) {
        if (_isAtEnd) bar->setValue(end);
    });

    _input->canSendFileHandler = [this] { return !_messages->isSendingFile(); };
    _input->setDisabled(options.chatMessageSendingDisabled);

    auto* const top = new QHBoxLayout;
    top->setContentsMargins(0, 4, 10, 4);
    top->setSpacing(5);
    top->addWidget(createLogo());
    top->addStretch();
    top->addWidget(_pauseButton);
    top->addWidget(_endButton);
    _proxyQuestion->setObjectName("proxyQuestion");
    _proxyQuestion->hide();
    connect(_proxyQuestion, &QPushButton::clicked, this, [this] {
        const auto ask = _onProxyQuestion;
        offerProxyQuestion({});
        ask();
    });
    auto* const bottom = new QVBoxLayout;
    bottom->setContentsMargins(10, 12, 10, 12);
    bottom->setSpacing(12);
    bottom->addWidget(_proxyQuestion);
    bottom->addWidget(_input);
    auto* const layout = new QVBoxLayout(this);
    layout->setObjectName("verticalLayout");
    layout->setSpacing(0);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addLayout(top);
    layout->addWidget(_scrollArea, 1);
    layout->addLayout(bottom);
}

QLabel* MainWindow::createLogo() {
    auto* const logo = new QLabel(this);
    logo->setObjectName("logo");
    logo->setPixmap(loadImage(_theme.asset("Chat.Logo"), devicePixelRatioF(), logoSize));
    logo->setContentsMargins(5, 0, 0, 0);
    logo->setAccessibleName(QGuiApplication::applicationDisplayName());
    return logo;
}

QToolButton* MainWindow::createButton(const char* name, const QString& text, const QIcon& icon) {
    auto* const button = new QToolButton(this);
    button->setFocusPolicy(Qt::TabFocus);
    button->setObjectName(name);
    button->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
    button->setText(text);
    button->setIcon(icon);
    button->setIconSize(iconSize);
    return button;
}

void MainWindow::showAccess(const interprocess::ipcmessages::TechnicianAccess& access) {
    _pauseButton->setEnabled(access.isThere);
    _pauseButton->setText(access.isRefused ? tr("QMSG_RESUME_BUTTON") : tr("QMSG_PAUSE_BUTTON"));
    _pauseButton->setIcon(access.isRefused ? _resumeIcon : _pauseIcon);
}

void MainWindow::openToWrite() {
    // The customer may have moved the window to the screen's edge.
    if (isVisible()) bringIntoRoom(*this);
    bringCustomerTo(*this);
    comeForward(*this);
    activateWindow();
    _input->takeFocus();
}

void MainWindow::showAndRaise() {
    doIncoming(this, [this] { showNow(); });
}

void MainWindow::showNow() {
    if (!_options.chatEnabled) return;
    if (comeForward(*this)) _input->takeFocus();
}

void MainWindow::offerProxyQuestion(std::function<void()> ask) {
    _onProxyQuestion = std::move(ask);
    _proxyQuestion->setVisible(static_cast<bool>(_onProxyQuestion));
}

void MainWindow::setConnected(bool isConnected) {
    doIncoming(this, [=] {
        _input->showReconnecting(!isConnected);
        if (isConnected) _messages->endHindrance();
    });
}

// Lets the Tab key reach a file's buttons in the order in which they stand in the chat.
void MainWindow::orderFocus(const QWidget& newest) {
    for (auto* const button : newest.findChildren<QAbstractButton*>()) {
        setTabOrder(_lastStop, button);
        _lastStop = button;
    }
}

// Gives the keyboard to the line before or after the present one. A screen reader says that line, and the
// customer can copy it.
bool MainWindow::goToLine(int step) {
    auto lines = _messages->findChildren<ChatText*>();
    lines.erase(
        std::remove_if(lines.begin(), lines.end(), [](const auto* line) { return !line->isVisible(); }),
        lines.end());
    const int current = lines.indexOf(qobject_cast<ChatText*>(focusWidget()));
    auto* const line = lines.value((current < 0 ? lines.size() : current) + step);
    if (!line) return false;
    // From here, the Tab key goes on to what follows the chat.
    setTabOrder(_scrollArea, line);
    line->setFocus();
    line->selectAll();
    _scrollArea->ensureWidgetVisible(line);
    return true;
}

// Scrolls to the new item. A message, a file or the end of the session also brings the window to the front.
void MainWindow::onItemAdded(ChatMessageContainerWidget::ChatItemType type) {
    if (type == ChatMessageContainerWidget::ChatItemType::File) orderFocus(_messages->newest());
    if (!_scrollTimer.isActive()) _scrollTimer.start(scrollDelayMs);
    if (_messages->isOver()) {
        // Qt would give the keyboard to the next button, which the customer would press while they type.
        if (_input->isAncestorOf(focusWidget())) setFocus();
        _input->setEnabled(false);
    } else if (type == ChatMessageContainerWidget::ChatItemType::System) {
        return;
    }
    // In an active window, the keyboard stays where it is: the customer may be on the way to a button.
    if (!isActiveWindow()) showNow();
}

void MainWindow::setSendMessageHandler(std::function<void(const std::string&)> handler) {
    _input->sendMessageHandler = std::move(handler);
}

void MainWindow::keepDraft(const std::string& draft, std::function<void(const std::string&)> onChange) {
    _input->keepDraft(QString::fromStdString(draft), std::move(onChange));
}

void MainWindow::setSendFileHandler(std::function<void(const std::string&)> handler) {
    _input->sendFileHandler = std::move(handler);
}

void MainWindow::closeEvent(QCloseEvent* event) {
    refuseToClose(*this, *event);
}

void MainWindow::showEvent(QShowEvent* event) {
    if (!_options.chatEnabled) {
        hide();
        return;
    }
    // At first in the middle, just above the sharing bar.
    QDialog::showEvent(event);
    if (_hasBeenShown) return;
    _hasBeenShown = true;
    move(x(), roomOn(*screen()).bottom() + 1 - sizeWithFrame(*this).height());
}

void MainWindow::changeEvent(QEvent* event) {
    if (event->type() == QEvent::ActivationChange && isActiveWindow()) _input->takeFocus();
    QDialog::changeEvent(event);
}

void MainWindow::mousePressEvent(QMouseEvent* event) {
    _input->takeFocus();
    QDialog::mousePressEvent(event);
}

bool MainWindow::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::KeyPress) {
        const int key = static_cast<QKeyEvent*>(event)->key();
        if (key == Qt::Key_Up || key == Qt::Key_Down) return goToLine(key == Qt::Key_Up ? -1 : 1);
    }
    return QDialog::eventFilter(watched, event);
}

// Escape asks whether the session is to end. A letter goes to the line that the customer writes.
void MainWindow::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape) {
        close();
        return;
    }
    const auto text = event->text();
    if (_input->isEnabled() && focusWidget() != this && !text.isEmpty() && text[0].isPrint() &&
        !text[0].isSpace()) {
        _input->write(*event);
        return;
    }
    QDialog::keyPressEvent(event);
}

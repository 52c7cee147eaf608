#include "widgets/sharing/SessionFinisherBottomBar.h"

#include <algorithm>
#include <utility>

#include <QApplication>
#include <QCloseEvent>
#include <QHBoxLayout>
#include <QPainter>
#include <QScreen>

#include "widgets/Foreground.h"
#include "widgets/OneClick.h"
#include "widgets/Room.h"
#include "widgets/Texts.h"
#include "widgets/sharing/InFront.h"
#include "wingdi.h"

namespace {

const auto newsMark = QStringLiteral(" \u25CF");

// The chat opens above it.
constexpr int distanceFromEdge = 10;

// Fewer tell nothing.
constexpr int leastLetters = 12;

// The same in every theme: whoever has seen it once finds it again.
constexpr QColor blue(42, 98, 193);
constexpr QColor white(255, 255, 255);
constexpr QColor grey(110, 110, 110);

// In seconds. What nothing comes above is a menu of the system's at first, which closes with the next click.
constexpr int longestMenu = 10;
// Who covers it again and again gains nothing.
constexpr int longestCover = longestMenu + 5;

HWND windowAt(const QPoint& place) {
    const auto* screen = QGuiApplication::screenAt(place);
    if (!screen) return nullptr;
    // Windows are placed in the units of the screen's scale.
    const auto origin = screen->geometry().topLeft();
    const auto pixel = origin + (place - origin) * screen->devicePixelRatio();
    return WindowFromPoint({pixel.x(), pixel.y()});
}

// Its chat has a title, and may lie anywhere.
bool isBarOfOther(HWND window) {
    WINDOWINFO info{sizeof(WINDOWINFO), {}, 0};
    return isNeighbours(window) && GetWindowInfo(window, &info) && !(info.dwStyle & WS_CAPTION);
}

void paint(QPushButton& button, const QColor& ink, const QColor& paper) {
    auto palette = button.palette();
    palette.setColor(QPalette::Button, paper);
    palette.setColor(QPalette::ButtonText, ink);
    palette.setColor(QPalette::Disabled, QPalette::ButtonText, grey);
    palette.setColor(QPalette::Mid, blue);
    button.setPalette(palette);
}

} // namespace

SessionFinisherBottomBar::SessionFinisherBottomBar(const AppletUiOptions& options)
    : _options(options), _text(new QLabel(this)) {
    setObjectName("SessionFinisherBottomBar");
    // On every virtual desktop, unlike a window that the keyboard has to find. Who clicks there types on
    // where they were.
    if (options.chatEnabled) setWindowFlags(windowFlags() | Qt::Tool | Qt::WindowDoesNotAcceptFocus);
    keepPanelInFront(*this);

    auto* const layout = new QHBoxLayout(this);
    layout->setObjectName("mainLayout");
    layout->setSpacing(8);
    layout->setContentsMargins(8, 1, 8, 1);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    _text->setObjectName("shareLabel");
    layout->addWidget(_text);
    _pauseButton = addButton("pauseButton", tr("QMSG_RESUME_BUTTON"), blue, white);
    // The longest words, so that nothing jumps away from under the mouse.
    const int resumeWidth = _pauseButton->sizeHint().width();
    _pauseButton->setText(tr("QMSG_PAUSE_BUTTON"));
    _pauseButton->setMinimumWidth(std::max(resumeWidth, _pauseButton->sizeHint().width()));
    connect(_pauseButton, &QPushButton::clicked, this, [this] {
        if (_onPause) _onPause();
    });
    _endButton = addButton("endSessionButton", tr("QMSG_ENDSESSIONBUTTON"), white, blue);
    connect(_endButton, &QPushButton::clicked, this, [this] { endSession(); });
    _hideButton = addButton("hideButton", tr("QMSG_HIDEBUTTON"), blue, white);
    connect(_hideButton, &QPushButton::clicked, this, [this] { setShort(true); });
    if (options.chatEnabled) {
        _chatButton = addButton("chatButton", tr("QMSG_ATTENDED_CHAT_BUTTON_TITLE") + newsMark, blue, white);
        // Nothing moves when it comes.
        _chatButton->setMinimumWidth(_chatButton->sizeHint().width());
        showNews(false);
        connect(_chatButton, &QPushButton::clicked, this, [this] {
            if (_onChat) _onChat();
        });
    }
    showAccess({});
    // Monitors come and go, and the two buttons have to be where somebody sees them.
    const auto follow = [this](const QScreen* screen) {
        if (!screen) return;
        connect(screen, &QScreen::availableGeometryChanged, this, &SessionFinisherBottomBar::fit,
                Qt::UniqueConnection);
        fit();
    };
    follow(QGuiApplication::primaryScreen());
    connect(qApp, &QGuiApplication::primaryScreenChanged, this, follow);
    if (!options.chatEnabled) appear();
}

QPushButton* SessionFinisherBottomBar::addButton(const char* name, const QString& title, const QColor& ink,
                                                 const QColor& paper) {
    auto* const button = new OneClick<QPushButton>(title, this);
    button->setFocusPolicy(Qt::TabFocus);
    button->setObjectName(name);
    paint(*button, ink, paper);
    layout()->addWidget(button);
    return button;
}

void SessionFinisherBottomBar::showAccess(const interprocess::ipcmessages::TechnicianAccess& access) {
    const bool isNew = !std::exchange(_isTechnicianThere, access.isThere) && access.isThere;
    if (isNew) _cover = nullptr;
    // "Resume" is for the one who is named beside it.
    const bool hasChanged = std::exchange(_isPaused, access.isPaused) != access.isPaused;
    const bool isUnread = _isShort && _isPaused && _readName != access.technician;
    if (isNew || hasChanged || isUnread) setShort(_isShort && !isNew && !isUnread);
    if (!_isShort) _readName = access.technician;
    const bool isSeen = access.seesScreen && !access.isPaused;
    const bool isNamed = access.isThere && !access.technician.empty();
    const auto arrival = tr("QMSG_UNATTENDED_START_RC_PERMISSION_TITLE");
    _words = isSeen    ? tr("QMSG_SHARESCREENTEXT")
             : isNamed ? fill(arrival, {quote(nameOf(access.technician))})
                       : tr("QMSG_ATTENDED_TITLE");
    showText();
    _pauseButton->setEnabled(access.isThere);
    _pauseButton->setText(access.isPaused ? tr("QMSG_RESUME_BUTTON") : tr("QMSG_PAUSE_BUTTON"));
    if (_options.chatEnabled) setVisible(access.isThere);
    if (isVisible()) raise();
}

void SessionFinisherBottomBar::showNews(bool areThere) {
    _chatButton->setText(tr("QMSG_ATTENDED_CHAT_BUTTON_TITLE") + (areThere ? newsMark : QString()));
    // In the colours of the other button that stands out.
    paint(*_chatButton, areThere ? blue : white, areThere ? white : blue);
}

void SessionFinisherBottomBar::setShort(bool isShort) {
    _isShort = isShort;
    fit();
}

void SessionFinisherBottomBar::fit() {
    showWords(!_isShort);
    // Large letters on a small screen leave less room for them. The text goes first. It has the same width
    // whatever it says, so that nothing moves from under the mouse.
    const auto tooWide = [this] {
        layout()->activate();
        return sizeHint().width() - QGuiApplication::primaryScreen()->availableGeometry().width();
    };
    const auto metrics = _text->fontMetrics();
    // It is rounded, and the text would be cut by a part of a pixel.
    const int widest = metrics.horizontalAdvance(tr("QMSG_SHARESCREENTEXT")) + 1;
    const int least = leastLetters * metrics.averageCharWidth();
    _text->setFixedWidth(widest);
    if (_isPaused && tooWide() > widest - least) {
        _hideButton->hide();
        if (_chatButton) _chatButton->hide();
    }
    _text->setFixedWidth(std::min(widest, widest - tooWide()));
    if (_text->width() < least) _text->hide();
    if (tooWide() > 0) showWords(false);
    showText();
    place();
}

void SessionFinisherBottomBar::showText() {
    _text->setText(_text->fontMetrics().elidedText(_words, Qt::ElideRight, _text->width()));
}

void SessionFinisherBottomBar::showWords(bool areShown) {
    _text->setVisible(areShown);
    _hideButton->setVisible(areShown);
    if (_chatButton) _chatButton->setVisible(areShown);
    layout()->activate();
}

void SessionFinisherBottomBar::place() {
    const auto& screen = *QGuiApplication::primaryScreen();
    const auto available = screen.availableGeometry();
    QRect place({}, minimumSize());
    place.moveLeft((available.left() + available.right()) / 2 - (place.width() - 1) / 2);
    if (_cover)
        place.moveTop(available.top() + distanceFromEdge);
    else
        place.moveBottom(available.bottom() - distanceFromEdge);
    place = movedInto(screen.geometry(), place);
    const int aside = _cover ? place.height() : -place.height();
    // The bar of another client may be there, such as an agent's: each pauses and ends its own session alone.
    while (available.contains(place.translated(0, aside)) && isBarOfOther(windowAt(place.center())))
        place.translate(0, aside);
    setGeometry(place);
}

// The system's own menus and its keyboard on the screen lie above everything. They leave the other edge free.
bool SessionFinisherBottomBar::staysInReach() {
    const auto reach = std::max(reachOf(*_pauseButton), reachOf(*_endButton));
    const bool isCovered = reach == Reach::ToACover;
    _covered = std::clamp(_covered + (isCovered ? 1 : -1), 0, longestCover);
    // What is just being moved or closed is no reason.
    const bool wasMissed = std::exchange(_isMissed, reach != Reach::There);
    if (_isMissed && wasMissed) {
        _coveredPlace = geometry().center();
        _cover = isCovered && !_cover ? windowAt(_coveredPlace) : nullptr;
        // Whatever has become of the window, a new one is where it belongs. The questions stay.
        hide();
        destroy(true, false);
        appear();
    } else if (!_isMissed && _cover && windowAt(_coveredPlace) != _cover) {
        _cover = nullptr;
        place();
    }
    return reach != Reach::Nowhere && _covered < longestMenu;
}

// Without a chat, it is where the keyboard gets to the customer's buttons. But it may come while they type on
// the desktop: none of these keys is to press one.
void SessionFinisherBottomBar::appear() {
    if (_options.chatEnabled) return show();
    setFocus();
    comeForward(*this);
}

void SessionFinisherBottomBar::closeEvent(QCloseEvent* event) {
    refuseToClose(*this, *event);
}

void SessionFinisherBottomBar::showEvent(QShowEvent* event) {
    fit();
    QWidget::showEvent(event);
}

// An edge, since white windows are what it mostly lies on.
void SessionFinisherBottomBar::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setPen(blue);
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
}

#include "widgets/sharing/SessionFinisherBottomBar.h"

#include <algorithm>
#include <utility>

#include <QApplication>
#include <QCloseEvent>
#include <QHBoxLayout>
#include <QPainter>
#include <QScreen>

#include "widgets/Appearance.h"
#include "widgets/Foreground.h"
#include "widgets/Room.h"
#include "widgets/Texts.h"

namespace {

constexpr int distanceFromEdge = 10;

// With room for fewer letters, the text is left out.
constexpr int leastLetters = 12;

// The same in every theme, so that the customer finds it again.
constexpr QColor blue = appearance::endButton;
constexpr QColor white(255, 255, 255);
constexpr QColor grey(110, 110, 110);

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
    // Beside a chat, the bar shows on every virtual desktop and never takes the keyboard from the program
    // that the customer is typing in.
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
    // As wide as the longer one of its two texts, so that no button moves away from under the mouse.
    const int resumeWidth = _pauseButton->sizeHint().width();
    _pauseButton->setText(tr("QMSG_PAUSE_BUTTON"));
    _pauseButton->setMinimumWidth(std::max(resumeWidth, _pauseButton->sizeHint().width()));
    takeDoubleClickForOne(*_pauseButton);
    connect(_pauseButton, &QPushButton::clicked, this, [this] {
        if (_onPause) _onPause();
    });
    connect(addButton("endSessionButton", tr("QMSG_ENDSESSIONBUTTON"), white, blue), &QPushButton::clicked,
            this, [this] { endSession(); });
    _hideButton = addButton("hideButton", tr("QMSG_HIDEBUTTON"), blue, white);
    connect(_hideButton, &QPushButton::clicked, this, [this] { setShort(true); });
    if (options.chatEnabled) {
        _chatButton = addButton("chatButton", tr("QMSG_ATTENDED_CHAT_BUTTON_TITLE"), blue, white);
        connect(_chatButton, &QPushButton::clicked, this, [this] {
            if (_onChat) _onChat();
        });
    }
    showAccess({});
    // The bar follows when monitors come and go.
    const auto follow = [this](const QScreen* screen) {
        if (!screen) return;
        connect(screen, &QScreen::availableGeometryChanged, this, &SessionFinisherBottomBar::fit,
                Qt::UniqueConnection);
        fit();
    };
    follow(QGuiApplication::primaryScreen());
    connect(qApp, &QGuiApplication::primaryScreenChanged, this, follow);
    if (!options.chatEnabled) offerKeyboard();
}

QPushButton* SessionFinisherBottomBar::addButton(const char* name, const QString& title, const QColor& ink,
                                                 const QColor& paper) {
    auto* const button = new QPushButton(title, this);
    button->setFocusPolicy(Qt::TabFocus);
    button->setObjectName(name);
    paint(*button, ink, paper);
    layout()->addWidget(button);
    return button;
}

void SessionFinisherBottomBar::showAccess(const interprocess::ipcmessages::TechnicianAccess& access) {
    const bool isNew = !std::exchange(_isTechnicianThere, access.isThere) && access.isThere;
    const bool hasChanged = std::exchange(_isRefused, access.isRefused) != access.isRefused;
    if (isNew || hasChanged) setShort(_isShort && !isNew);
    const bool isSeen = access.seesScreen && !access.isRefused;
    const bool isNamed = access.isThere && !access.technician.empty();
    const auto arrival = tr("QMSG_UNATTENDED_START_RC_PERMISSION_TITLE");
    _words = isSeen    ? tr("QMSG_SHARESCREENTEXT")
             : isNamed ? fill(arrival, {quote(nameOf(access.technician))})
                       : tr("QMSG_ATTENDED_TITLE");
    showText();
    _pauseButton->setEnabled(access.isThere);
    _pauseButton->setText(access.isRefused ? tr("QMSG_RESUME_BUTTON") : tr("QMSG_PAUSE_BUTTON"));
    if (_options.chatEnabled) setVisible(access.isThere);
    if (isVisible()) raise();
}

void SessionFinisherBottomBar::offerKeyboard() {
    setFocus();
    comeForward(*this);
}

void SessionFinisherBottomBar::setShort(bool isShort) {
    _isShort = isShort;
    fit();
}

void SessionFinisherBottomBar::fit() {
    showWords(!_isShort);
    // Where the screen is too narrow for all words, the text is shortened first. Its width does not depend on
    // what it says, so that no button moves away from under the mouse.
    const auto tooWide = [this] {
        layout()->activate();
        return sizeHint().width() - QGuiApplication::primaryScreen()->availableGeometry().width();
    };
    const auto metrics = _text->fontMetrics();
    // Without the additional pixel, rounding can cut the text.
    const int widest = metrics.horizontalAdvance(tr("QMSG_SHARESCREENTEXT")) + 1;
    const int least = leastLetters * metrics.averageCharWidth();
    _text->setFixedWidth(widest);
    if (_isRefused && tooWide() > widest - least) {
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
    place.moveBottom(available.bottom() - distanceFromEdge);
    setGeometry(movedInto(screen.geometry(), place));
}

void SessionFinisherBottomBar::closeEvent(QCloseEvent* event) {
    refuseToClose(*this, *event);
}

void SessionFinisherBottomBar::showEvent(QShowEvent* event) {
    fit();
    QWidget::showEvent(event);
}

// Draws an edge, since the bar is white and mostly lies on white windows.
void SessionFinisherBottomBar::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setPen(blue);
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
}

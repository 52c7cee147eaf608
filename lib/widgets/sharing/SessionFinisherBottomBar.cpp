#include "widgets/sharing/SessionFinisherBottomBar.h"

#include <QCloseEvent>
#include <QGuiApplication>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QScreen>
#include <QTimer>

#include "widgets/Foreground.h"

namespace {

constexpr int distanceFromBottom = 10;
constexpr int raiseDelayMs = 100;

constexpr char buttonStyle[] =
    "QPushButton { background-color: %2; color: %1; border: 1px solid rgb(82, 138, 233);"
    " border-radius: 4px; padding: 6px 16px; outline: none; }"
    "QPushButton:hover { border-color: rgb(30, 80, 170); }"
    "QPushButton:pressed { border-color: rgb(30, 80, 170); padding-top: 7px; padding-bottom: 5px; }"
    "QPushButton:focus { border: 2px solid rgb(20, 50, 110); padding: 5px 15px; }";
constexpr char blue[] = "rgb(82, 138, 233)";
constexpr char white[] = "rgb(255, 255, 255)";

} // namespace

SessionFinisherBottomBar::SessionFinisherBottomBar(const AppletUiOptions& options) {
    setObjectName("SessionFinisherBottomBar");
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    setWindowFlag(Qt::WindowMaximizeButtonHint, false);

    auto* const layout = new QHBoxLayout(this);
    layout->setObjectName("mainLayout");
    layout->setSpacing(12);
    layout->setContentsMargins(10, 10, 10, 10);
    layout->setSizeConstraint(QLayout::SetFixedSize);
    auto* const text = new QLabel(tr("QMSG_SHARESCREENTEXT"), this);
    text->setObjectName("shareLabel");
    layout->addWidget(text);
    const auto addButton = [&](const char* name, const QString& title, const char* ink, const char* paper) {
        auto* const button = new QPushButton(title, this);
        button->setObjectName(name);
        button->setStyleSheet(QString(buttonStyle).arg(ink, paper));
        layout->addWidget(button);
        return button;
    };
    connect(addButton("endSessionButton", tr("QMSG_ENDSESSIONBUTTON"), white, blue), &QPushButton::clicked,
            this, [this] { endSession(); });
    connect(addButton("hideButton", tr("QMSG_HIDEBUTTON"), blue, white), &QPushButton::clicked, this,
            &QWidget::showMinimized);
    if (options.chatEnabled) {
        connect(addButton("chatButton", tr("QMSG_ATTENDED_CHAT_BUTTON_TITLE"), blue, white),
                &QPushButton::clicked, this, [this] {
                    if (_onChat) _onChat();
                });
    }
    connect(QGuiApplication::primaryScreen(), &QScreen::availableGeometryChanged, this,
            &SessionFinisherBottomBar::place);
    if (!options.chatEnabled) comeForward(*this);
}

void SessionFinisherBottomBar::place() {
    const auto available = QGuiApplication::primaryScreen()->availableGeometry();
    auto place = geometry();
    place.moveLeft((available.left() + available.right()) / 2 - (place.width() - 1) / 2);
    place.moveBottom(available.bottom() - distanceFromBottom);
    setGeometry(place);
}

void SessionFinisherBottomBar::closeEvent(QCloseEvent* event) {
    refuseToClose(*this, *event);
}

void SessionFinisherBottomBar::showEvent(QShowEvent* event) {
    place();
    QTimer::singleShot(raiseDelayMs, this, [this] {
        raise();
        setFocus(Qt::OtherFocusReason);
    });
    QWidget::showEvent(event);
}

#include "widgets/Room.h"

#include <algorithm>

#include <QApplication>
#include <QMenu>
#include <QScreen>
#include <QWidget>
#include <QWindow>

namespace {

constexpr int sharingBarHeight = 40;

// Whether a window stays where it is: the sharing bar, a balloon that points at something, the list below a
// field, or a window that fills the screen.
bool hasOwnPlace(const QWidget& window) {
    const bool isList = window.windowType() == Qt::Popup && !qobject_cast<const QMenu*>(&window);
    return (window.windowFlags() & Qt::FramelessWindowHint) || window.windowType() == Qt::ToolTip || isList ||
           window.isMaximized();
}

void bringAllIntoRoom() {
    for (auto* const window : QApplication::topLevelWidgets())
        if (window->isVisible() && !hasOwnPlace(*window)) bringIntoRoom(*window);
}

// Moves each window that opens, before the customer sees it.
class RoomKeeper final : public QObject {
public:
    using QObject::QObject;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (event->type() != QEvent::Show || !watched->isWindowType()) return false;
        auto* const window = QWidget::find(static_cast<QWindow*>(watched)->winId());
        if (window && !hasOwnPlace(*window)) bringIntoRoom(*window);
        return false;
    }
};

} // namespace

QRect roomOn(const QScreen& screen) {
    return screen.availableGeometry().adjusted(0, 0, 0, -sharingBarHeight);
}

QSize sizeWithFrame(const QWidget& window) {
    // Menus have none.
    const bool hasFrame = window.windowType() == Qt::Window || window.windowType() == Qt::Dialog;
    return window.frameSize().expandedTo(window.size() + (hasFrame ? QSize(4, 30) : QSize(0, 0)));
}

QRect movedInto(const QRect& room, QRect place) {
    place.moveBottomRight({std::min(place.right(), room.right()), std::min(place.bottom(), room.bottom())});
    place.moveTopLeft({std::max(place.left(), room.left()), std::max(place.top(), room.top())});
    return place;
}

void bringIntoRoom(QWidget& window) {
    // A window that is not shown yet does not know its screen.
    const auto* const screen = QGuiApplication::screenAt(window.geometry().center());
    const auto room = roomOn(screen ? *screen : *window.screen());
    const auto frame = sizeWithFrame(window) - window.size();
    // A question has a fixed size, which its text needs.
    if (window.minimumSize() != window.maximumSize()) {
        const auto largest = room.size() - frame;
        window.setMinimumSize(window.minimumSize().boundedTo(largest));
        window.resize(window.size().boundedTo(largest));
    }
    const auto place = movedInto(room, {window.pos(), window.size() + frame}).topLeft();
    if (place != window.pos()) window.move(place);
}

void keepWindowsInRoom(QApplication& application) {
    const auto follow = [&application](const QScreen* screen) {
        QObject::connect(screen, &QScreen::availableGeometryChanged, &application, &bringAllIntoRoom);
        bringAllIntoRoom();
    };
    for (const auto* const screen : QGuiApplication::screens()) follow(screen);
    QObject::connect(&application, &QGuiApplication::screenAdded, &application, follow);
    QObject::connect(&application, &QGuiApplication::screenRemoved, &application, &bringAllIntoRoom);
    application.installEventFilter(new RoomKeeper(&application));
}

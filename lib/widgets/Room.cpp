#include "widgets/Room.h"

#include <algorithm>

#include <QApplication>
#include <QMenu>
#include <QScreen>
#include <QTimer>
#include <QWidget>
#include <QWindow>

namespace {

constexpr int sharingBarHeight = 40;

// Such as the sharing bar itself, a balloon that points at something, the list below a field, or a window
// that fills the screen.
bool hasOwnPlace(const QWidget& window) {
    const bool isList = window.windowType() == Qt::Popup && !qobject_cast<const QMenu*>(&window);
    return (window.windowFlags() & Qt::FramelessWindowHint) || window.windowType() == Qt::ToolTip || isList ||
           window.isMaximized();
}

constexpr char wishedPlace[] = "wishedPlace", wishedSize[] = "wishedSize", wishedLeast[] = "wishedLeast",
               given[] = "given";

// What the customer has changed since: a window gets back only what it had to give up.
void noteWish(QWidget& window) {
    const auto former = window.property(given).toRect();
    // A desktop may move it by its frame, too.
    constexpr int frame = 40;
    const bool isMoved = !former.isValid() || (former.topLeft() - window.pos()).manhattanLength() > frame;
    if (isMoved) window.setProperty(wishedPlace, window.pos());
    if (former.size() != window.size()) window.setProperty(wishedSize, window.size());
    if (!former.isValid()) window.setProperty(wishedLeast, window.minimumSize());
}

void place(QWidget& window) {
    const QRect wish(window.property(wishedPlace).toPoint(), window.property(wishedSize).toSize());
    // One that is not seen yet does not know its screen.
    const auto* const screen = QGuiApplication::screenAt(QRect(wish.topLeft(), window.size()).center());
    const auto room = roomOn(screen ? *screen : *window.screen());
    const auto frame = sizeWithFrame(window) - window.size();
    // A question has the size that its text needs.
    if (window.minimumSize() != window.maximumSize()) {
        const auto largest = room.size() - frame;
        window.setMinimumSize(window.property(wishedLeast).toSize().boundedTo(largest));
        window.resize(wish.size().boundedTo(largest));
    }
    const auto place = movedInto(room, {wish.topLeft(), window.size() + frame}).topLeft();
    if (place != window.pos()) window.move(place);
    window.setProperty(given, QRect(place, window.size()));
}

class RoomKeeper final : public QObject {
public:
    explicit RoomKeeper(QApplication& application) : QObject(&application) {
        // Each screen tells its changes by itself, and the system moves some windows, too.
        constexpr int restMs = 100;
        _rest.setSingleShot(true);
        _rest.setInterval(restMs);
        const auto forAll = [](void (*order)(QWidget&)) {
            for (auto* const window : QApplication::topLevelWidgets())
                if (window->isVisible() && !hasOwnPlace(*window)) order(*window);
        };
        connect(&_rest, &QTimer::timeout, this, [forAll] { forAll(place); });
        const auto wait = [this, forAll] {
            if (!_rest.isActive()) forAll(noteWish);
            _rest.start();
        };
        const auto follow = [this, wait](const QScreen* screen) {
            connect(screen, &QScreen::availableGeometryChanged, this, wait);
        };
        for (const auto* const screen : QGuiApplication::screens()) follow(screen);
        connect(&application, &QGuiApplication::screenAdded, this, follow);
        connect(&application, &QGuiApplication::screenAdded, this, wait);
        connect(&application, &QGuiApplication::screenRemoved, this, wait);
        application.installEventFilter(this);
    }

protected:
    // The widget has chosen its place by then, and nobody has seen it yet.
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (event->type() != QEvent::Show || !watched->isWindowType()) return false;
        auto* const window = QWidget::find(static_cast<QWindow*>(watched)->winId());
        if (window && !hasOwnPlace(*window)) bringIntoRoom(*window);
        return false;
    }

private:
    QTimer _rest;
};

} // namespace

QRect roomOn(const QScreen& screen) {
    const auto all = screen.geometry();
    auto room = screen.availableGeometry();
    // Any program can say that taskbars leave next to nothing.
    if (room.width() < all.width() / 2 || room.height() < all.height() / 2) room = all;
    return room.adjusted(0, 0, 0, -sharingBarHeight);
}

QSize sizeWithFrame(const QWidget& window) {
    // Unlike menus.
    const bool hasFrame = window.windowType() == Qt::Window || window.windowType() == Qt::Dialog;
    return window.frameSize().expandedTo(window.size() + (hasFrame ? QSize(4, 30) : QSize(0, 0)));
}

QRect movedInto(const QRect& room, QRect place) {
    place.moveBottomRight({std::min(place.right(), room.right()), std::min(place.bottom(), room.bottom())});
    place.moveTopLeft({std::max(place.left(), room.left()), std::max(place.top(), room.top())});
    return place;
}

void bringIntoRoom(QWidget& window) {
    noteWish(window);
    place(window);
}

void keepWindowsInRoom(QApplication& application) {
    new RoomKeeper(application);
}

#include "widgets/dialogs/HurryGuard.h"

#include <utility>

#include <QCursor>
#include <QKeyEvent>
#include <QWidget>

#include "widgets/Room.h"
#include "widgets/sharing/InFront.h"

namespace {

constexpr int turnMs = 100;
constexpr int turnsToSee = 2;
// Shorter than it takes to read a question.
constexpr int turnsToRead = 7;
// Who types looks elsewhere, and pauses longer between two fields of a form.
constexpr int turnsToLookUp = 20;
// Who clicks again where the mouse lay may mean what was there before.
constexpr int turnsToMove = 30;
constexpr int nearby = 10;
// From the sight of the question to the hand: what moves before was on its way.
constexpr int turnsToReact = 3;
constexpr int tremble = 3;

} // namespace

HurryGuard::HurryGuard(QWidget* window, Opened opened)
    : QObject(window), _turns(opened == Opened::ByItself ? turnsToRead : turnsToSee) {
    window->installEventFilter(this);
    _timer.setInterval(turnMs);
    connect(&_timer, &QTimer::timeout, this, &HurryGuard::takeTurn);
}

void HurryGuard::expectWriter() {
    _turnsToLookUp = turnsToLookUp;
}

void HurryGuard::takeTurn() {
    const auto& widget = *static_cast<QWidget*>(parent());
    // What lies over it now may have done so while it was read.
    if (_turns == turnsToRead && !(canBeRead(widget) && isWholeOnScreen(widget)))
        _turnsLeft = _turns;
    else if (_turnsLeft > 0 && _window->isExposed())
        --_turnsLeft;
    if (_turnsToLookUp > 0) --_turnsToLookUp;
    if (_turnsToMove > 0) --_turnsToMove;
    const auto mouse = QCursor::pos();
    const auto way = (std::exchange(_lastMouse, mouse) - mouse).manhattanLength();
    if (_turnsToRest > 0) _turnsToRest = way <= tremble ? _turnsToRest - 1 : turnsToRead;
}

bool HurryGuard::eventFilter(QObject* watched, QEvent* event) {
    if (watched == parent()) {
        if (event->type() == QEvent::Hide && !event->spontaneous()) _timer.stop();
        if (event->type() != QEvent::Show || event->spontaneous()) return false;
        _window = static_cast<QWidget*>(watched)->windowHandle();
        _window->installEventFilter(this);
        _turnsLeft = _turns;
        _turnsToMove = _turns == turnsToRead ? turnsToMove : 0;
        _mouse = _lastMouse = QCursor::pos();
        _turnsToRest = turnsToReact;
        _timer.start();
        return false;
    }
    const bool isKey = event->type() == QEvent::KeyPress;
    // A no can't be a mistake that lets anybody in.
    const bool isTyped = isKey && static_cast<QKeyEvent*>(event)->key() != Qt::Key_Escape;
    const bool isClick =
        event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick;
    // A click that was on its way when it came means what lay there.
    const bool isForOther =
        isClick && _turnsToMove > 0 &&
        (_turnsToRest > 0 ||
         (static_cast<QMouseEvent*>(event)->globalPos() - _mouse).manhattanLength() < nearby);
    if (_turnsLeft == 0 && !isForOther && !(isTyped && _turnsToLookUp > 0)) return false;
    // Where the text is larger than the screen, there is no other way out.
    auto& widget = *static_cast<QWidget*>(parent());
    if (isKey && !isTyped && !isWholeOnScreen(widget)) return false;
    switch (event->type()) {
        case QEvent::KeyPress:
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
        case QEvent::TouchBegin:
            // Who goes on where the customer has opened it has seen it.
            if (_turns != turnsToRead) return true;
            if (!isWholeOnScreen(widget)) bringIntoRoom(widget);
            _turnsLeft = _turns;
            if (isKey) expectWriter();
            return true;
        default:
            return false;
    }
}

#pragma once

#include <QObject>
#include <QPointer>
#include <QTimer>
#include <QWindow>

class QWidget;

// Keeps a window from taking keys and clicks for an answer that nobody can have meant for it: it may not have
// been painted yet, and who was typing elsewhere when it came has not read it.
//
// What was typed while the thread was held up arrives long afterwards. So no clock decides, but the turns of
// the event loop since the window could be seen: in each, all that waits is heard.
class HurryGuard final : public QObject {
public:
    enum class Opened {
        // Has to be seen.
        ByCustomer,
        // Has to be read, and not something else in its place. Who types or clicks on has not begun to.
        ByItself,
    };

    // Belongs to the window, and begins anew whenever that is shown.
    HurryGuard(QWidget* window, Opened opened);
    // Who was writing when it came may go on without a look.
    void expectWriter();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void takeTurn();

    const int _turns;
    int _turnsLeft = 0;
    // For whoever was typing.
    int _turnsToLookUp = 0;
    // For whoever was clicking.
    int _turnsToMove = 0;
    // When it came, and a turn ago.
    QPoint _mouse, _lastMouse;
    // A mouse on its way elsewhere.
    int _turnsToRest = 0;
    QPointer<QWindow> _window;
    QTimer _timer;
};

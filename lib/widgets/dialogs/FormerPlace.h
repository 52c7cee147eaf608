#pragma once

#include <QObject>

#include "windef.h"

// Where the customer goes on after a question: in the window that had the keyboard last, which may be another
// program's. A technician can bring the chat the keyboard, by closing what somebody is typing a password in.
// So one of these windows counts once the customer has written there, or clicked on more than a button.
class FormerPlace final : public QObject {
public:
    // Before the question has the keyboard.
    FormerPlace();

    // Null where nobody had it.
    HWND window() const { return _window; }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void timerEvent(QTimerEvent* event) override;

private:
    HWND _window;
};

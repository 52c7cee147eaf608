#pragma once

#include "widgets/Closeable.h"

class QCloseEvent;
class QWidget;

// A window of the session, which never closes by itself. Its owner decides.
class ClosedByOwner {
public:
    void setCloseable(Closeable* closeable) { _closeable = closeable; }

protected:
    ~ClosedByOwner() = default;

    // As the customer wishes, after a question.
    void endSession() const;
    // The close button of the active window asks whether the session is to end. Whatever closes a window
    // behind others means the program.
    void refuseToClose(const QWidget& window, QCloseEvent& event) const;

private:
    Closeable* _closeable = nullptr;
};

#include "widgets/dialogs/HurryGuard.h"

#include <QEvent>
#include <QWidget>
#include <QWindow>

namespace {

// Shorter than it takes to read a question.
constexpr int momentMs = 700;

} // namespace

void HurryGuard::start(const QWidget& window) {
    _rest.start();
    window.windowHandle()->installEventFilter(this);
}

bool HurryGuard::eventFilter(QObject* watched, QEvent* event) {
    const bool isKey = event->type() == QEvent::KeyPress;
    const bool isClick = event->type() == QEvent::MouseButtonPress ||
                         event->type() == QEvent::MouseButtonDblClick || event->type() == QEvent::TouchBegin;
    if (!isKey && !isClick) return false;
    if (_rest.elapsed() >= momentMs) {
        watched->removeEventFilter(this);
        return false;
    }
    if (isKey) _rest.start();
    return true;
}

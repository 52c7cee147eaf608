#include "widgets/Closeable.h"

#include <QCloseEvent>
#include <QWidget>

using solvane::ui::UiCloseType;

void SessionWindow::endSession() const {
    if (_closeable) _closeable->close(UiCloseType::EndSession);
}

void SessionWindow::refuseToClose(const QWidget& window, QCloseEvent& event) const {
    event.ignore();
    if (_closeable) _closeable->close(window.isActiveWindow() ? UiCloseType::EndSession : UiCloseType::Quit);
}

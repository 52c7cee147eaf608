#include "widgets/ClosedByOwner.h"

#include <QCloseEvent>
#include <QWidget>

using solvane::ui::UiCloseType;

void ClosedByOwner::endSession() const {
    if (_closeable) _closeable->close(UiCloseType::EndSession);
}

void ClosedByOwner::refuseToClose(const QWidget& window, QCloseEvent& event) const {
    event.ignore();
    if (window.isActiveWindow()) {
        endSession();
    } else if (_closeable) {
        _closeable->close(UiCloseType::Quit);
    }
}

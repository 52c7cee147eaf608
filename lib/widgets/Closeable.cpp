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

void SessionWindow::takeDoubleClickForOne(QWidget& button) {
    struct Filter final : QObject {
        using QObject::QObject;
        bool eventFilter(QObject*, QEvent* event) override {
            return event->type() == QEvent::MouseButtonDblClick;
        }
    };
    button.installEventFilter(new Filter(&button));
}

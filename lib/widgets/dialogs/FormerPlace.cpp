#include "widgets/dialogs/FormerPlace.h"

#include <QAbstractButton>
#include <QApplication>
#include <QEvent>

#include "widgets/Foreground.h"
#include "widgets/dialogs/Dialog.h"
#include "wingdi.h"

FormerPlace::FormerPlace() : _window(GetForegroundWindow()) {
    // Nobody changes the window, types and answers in less.
    constexpr int lookMs = 200;
    startTimer(lookMs);
    QCoreApplication::instance()->installEventFilter(this);
}

void FormerPlace::timerEvent(QTimerEvent*) {
    if (const HWND others = findOthersWindow()) _window = others;
}

// What these windows ignore reaches none of their widgets.
bool FormerPlace::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() != QEvent::KeyPress && event->type() != QEvent::MouseButtonPress) return false;
    if (!watched->isWidgetType() || qobject_cast<QAbstractButton*>(watched)) return false;
    const auto& window = *static_cast<QWidget*>(watched)->window();
    const auto* const place = window.focusWidget();
    const bool takesText = place && place->testAttribute(Qt::WA_InputMethodEnabled);
    if (takesText && !qobject_cast<const Dialog*>(&window)) _window = reinterpret_cast<HWND>(window.winId());
    return false;
}

#include "widgets/Foreground.h"

#include <algorithm>

#include <QApplication>

#include "widgets/dialogs/Dialog.h"
#include "wingdi.h"

namespace {

// A question that has just been asked may not have got it yet.
bool isKeyboardFree(HWND owner) {
    if (owner && owner != GetShellWindow()) return false;
    const auto windows = QApplication::topLevelWidgets();
    return std::none_of(windows.begin(), windows.end(), [](const auto* window) {
        return window->isVisible() && qobject_cast<const Dialog*>(window);
    });
}

} // namespace

void comeForward(QWidget& window) {
    const HWND owner = GetForegroundWindow();
    const bool isFree = isKeyboardFree(owner);
    const bool isRestored = window.isMinimized();
    if (isRestored) {
        // Whatever is restored gets the keyboard, unlike what appears.
        window.hide();
        window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    }
    // Always: Qt asks for it only once, when it makes the window.
    window.setAttribute(Qt::WA_ShowWithoutActivating);
    window.show();
    // With the new state it may have appeared before show() could say how.
    if (isRestored && !isFree && owner) SetForegroundWindow(owner);
    window.raise();
    if (isFree) window.activateWindow();
}

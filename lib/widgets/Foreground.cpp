#include "widgets/Foreground.h"

#include <algorithm>

#include <QApplication>

#include "widgets/dialogs/Dialog.h"
#include "wingdi.h"

namespace {

// A question that has just been asked may not have got it yet.
bool isKeyboardFree() {
    const HWND owner = GetForegroundWindow();
    if (owner && owner != GetShellWindow()) return false;
    const auto windows = QApplication::topLevelWidgets();
    return std::none_of(windows.begin(), windows.end(), [](const auto* window) {
        return window->isVisible() && qobject_cast<const Dialog*>(window);
    });
}

} // namespace

void comeForward(QWidget& window) {
    const bool isFree = isKeyboardFree();
    if (window.isMinimized()) {
        // Whatever is restored gets the keyboard, unlike what appears.
        window.hide();
        window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    }
    window.setAttribute(Qt::WA_ShowWithoutActivating, !isFree);
    window.show();
    window.raise();
    if (isFree) window.activateWindow();
}

#include "widgets/Foreground.h"

#include <algorithm>

#include <QGuiApplication>
#include <QWidget>
#include <QWindow>

#include "sysinfoapi.h"
#include "wingdi.h"
#include "winuser.h"

namespace {

// A question that has just been asked may not have got it yet.
bool isKeyboardFree(HWND owner, const QWidget& window) {
    return (!owner || owner == GetShellWindow()) && !isAnythingAsked(window);
}

} // namespace

int msUntilRest() {
    constexpr int restMs = 2000;
    LASTINPUTINFO last{sizeof last, 0};
    if (!GetLastInputInfo(&last)) return 0;
    return std::max(0, restMs - static_cast<int>(static_cast<DWORD>(GetTickCount64()) - last.dwTime));
}

bool comeForward(QWidget& window) {
    const HWND owner = GetForegroundWindow();
    const bool isFree = isKeyboardFree(owner, window);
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
    return isFree;
}

void bringCustomerTo(const QWidget& window) {
    SwitchToThisWindow(reinterpret_cast<HWND>(window.winId()), TRUE);
}

bool isAnythingAsked(const QWidget& chat) {
    // Not the widgets, of which a chat has thousands.
    const auto windows = QGuiApplication::topLevelWindows();
    return std::any_of(windows.begin(), windows.end(), [&](const auto* window) {
        return window != chat.windowHandle() && window->isVisible() && window->type() == Qt::Dialog;
    });
}

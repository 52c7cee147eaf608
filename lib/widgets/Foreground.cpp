#include "widgets/Foreground.h"

#include <QApplication>
#include <QWidget>

#include "processthreadsapi.h"
#include "sysinfoapi.h"
#include "wingdi.h"
#include "winuser.h"

void keepInFront(QWidget& window) {
    window.setWindowFlag(Qt::WindowStaysOnTopHint);
}

void keepPanelInFront(QWidget& panel) {
    // Some window managers put a full-screen window above all windows that only have the flag to stay on top.
    panel.setWindowFlags(panel.windowFlags() | Qt::FramelessWindowHint | Qt::BypassWindowManagerHint);
    panel.setAttribute(Qt::WA_ShowWithoutActivating);
    keepInFront(panel);
}

bool isCustomerAtWork() {
    constexpr DWORD restMs = 2000;
    LASTINPUTINFO last{sizeof last, 0};
    return GetLastInputInfo(&last) && static_cast<DWORD>(GetTickCount64()) - last.dwTime < restMs;
}

bool isCustomerElsewhere() {
    const HWND owner = GetForegroundWindow();
    DWORD process = 0;
    return owner && owner != GetShellWindow() && GetWindowThreadProcessId(owner, &process) &&
           process != GetCurrentProcessId();
}

bool isKeyboardFree() {
    return !isCustomerElsewhere() && !QApplication::activeWindow();
}

bool comeForward(QWidget& window) {
    const HWND owner = GetForegroundWindow();
    const bool isFree = isKeyboardFree();
    const bool isRestored = window.isMinimized();
    if (isRestored) {
        // A window that is restored gets the keyboard, and one that appears does not.
        window.hide();
        window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    }
    window.setAttribute(Qt::WA_ShowWithoutActivating);
    window.show();
    // The window may have appeared with its new state already, and taken the keyboard.
    if (isRestored && !isFree) SetForegroundWindow(owner);
    window.raise();
    if (isFree) window.activateWindow();
    return isFree;
}

void bringCustomerTo(const QWidget& window) {
    SwitchToThisWindow(reinterpret_cast<HWND>(window.winId()), TRUE);
}

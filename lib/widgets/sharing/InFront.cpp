#include "widgets/sharing/InFront.h"

#include <algorithm>
#include <vector>

#include <QWidget>

#include "winuser.h"

namespace {

// The hook's callback knows no object.
std::vector<QWidget*>& windowsInFront() {
    static std::vector<QWidget*> windows;
    return windows;
}

// Tells that other programs' windows have moved in front.
HWINEVENTHOOK hook = nullptr;

void onOrderChanged(HWINEVENTHOOK, DWORD, HWND, LONG, LONG, DWORD, DWORD) {
    for (auto* const window : windowsInFront()) {
        if (window->isVisible()) window->raise();
    }
}

void forget(QObject* window) {
    auto& windows = windowsInFront();
    windows.erase(std::remove(windows.begin(), windows.end(), window), windows.end());
    if (!windows.empty()) return;
    UnhookWinEvent(hook);
    hook = nullptr;
}

} // namespace

void keepInFront(QWidget& window) {
    // Window managers put a full-screen window above all that merely wants to stay on top.
    window.setWindowFlags(window.windowFlags() | Qt::FramelessWindowHint | Qt::WindowStaysOnTopHint |
                          Qt::BypassWindowManagerHint);
    window.setAttribute(Qt::WA_ShowWithoutActivating);
    if (!hook) {
        hook = SetWinEventHook(EVENT_OBJECT_REORDER, EVENT_OBJECT_REORDER, nullptr, onOrderChanged, 0, 0,
                               WINEVENT_OUTOFCONTEXT | WINEVENT_SKIPOWNPROCESS);
    }
    windowsInFront().push_back(&window);
    QObject::connect(&window, &QObject::destroyed, forget);
}

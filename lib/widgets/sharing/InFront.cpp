#include "widgets/sharing/InFront.h"

#include <algorithm>
#include <utility>
#include <vector>

#include <QGuiApplication>
#include <QScreen>
#include <QTimer>
#include <QWidget>
#include <QWindow>

#include "dwmapi.h"
#include "screen/input/InputDesktop.h"
#include "system/ClientProcess.h"
#include "widgets/Foreground.h"
#include "wingdi.h"
#include "winuser.h"

namespace {

// The hook's callback knows no object.
std::vector<QWidget*>& windowsInFront() {
    static std::vector<QWidget*> windows;
    return windows;
}

// Tells that other programs' windows have moved in front.
HWINEVENTHOOK hook = nullptr;

HWND handleOf(const QWidget& window) {
    return reinterpret_cast<HWND>(window.winId());
}

bool meet(const RECT& one, const RECT& other) {
    return one.left < other.right && other.left < one.right && one.top < other.bottom &&
           other.top < one.bottom;
}

bool isSame(const RECT& one, const RECT& other) {
    return one.left == other.left && one.top == other.top && one.right == other.right &&
           one.bottom == other.bottom;
}

// Such as its menu. Other programs can say that of any window.
bool isPartOf(HWND whole, HWND window, DWORD process) {
    if (process != GetCurrentProcessId()) return false;
    while (window && window != whole) window = GetWindow(window, GW_OWNER);
    return window;
}

// Two windows of clients must not take turns at the top for ever. So of these only what has no title gives
// way, and only to what has one: balloons, menus and the sharing bar to a question.
bool givesWay(const WINDOWINFO& other, DWORD process, const WINDOWINFO& window) {
    const bool isClients =
        process == GetCurrentProcessId() || helper::isNeighbour(process, helper::ApplicationType::AttendedUi);
    return !isClients || ((window.dwStyle & WS_CAPTION) && !(other.dwStyle & WS_CAPTION));
}

// As the frame around a shared screen has them. They come whenever a technician chooses another one, and hide
// nothing.
bool isLine(const RECT& area, DWORD process) {
    // At the largest scale.
    constexpr int thickest = 15;
    return process == GetCurrentProcessId() &&
           std::min(area.right - area.left, area.bottom - area.top) <= thickest;
}

// The system counts some windows as visible that it does not draw.
bool isDrawn(HWND window) {
    DWORD isCloaked = 0;
    return IsWindowVisible(window) &&
           (DwmGetWindowAttribute(window, DWMWA_CLOAKED, &isCloaked, sizeof(isCloaked)) != S_OK ||
            !isCloaked);
}

enum class By { Anything, WhatGivesWay };

// All of it, or a part.
bool isCovered(const QWidget& window, By what, const RECT* part = nullptr) {
    const HWND handle = handleOf(window);
    WINDOWINFO own{sizeof(WINDOWINFO), {}, 0};
    if (!GetWindowInfo(handle, &own)) return false;
    const RECT& area = part ? *part : own.rcWindow;
    HWND above = handle;
    while ((above = GetWindow(above, GW_HWNDPREV))) {
        WINDOWINFO other{sizeof(WINDOWINFO), {}, 0};
        DWORD process = 0;
        if (isDrawn(above) && GetWindowInfo(above, &other) && meet(area, other.rcWindow) &&
            GetWindowThreadProcessId(above, &process) && !isPartOf(handle, above, process) &&
            (what == By::Anything ? !isLine(other.rcWindow, process) : givesWay(other, process, own))) {
            return true;
        }
    }
    return false;
}

// A window that is being moved tells of each step.
void onOrderChanged(HWINEVENTHOOK, DWORD, HWND, LONG, LONG, DWORD, DWORD) {
    constexpr int restMs = 50;
    static bool isWaiting = false;
    if (std::exchange(isWaiting, true)) return;
    QTimer::singleShot(restMs, [] {
        isWaiting = false;
        comeToFront();
    });
}

// Any program can say how large windows are to be.
bool isLegible(const QWidget& window) {
    constexpr qreal smallestScale = 0.6;
    return window.devicePixelRatioF() >= smallestScale;
}

bool isOnScreen(const QPoint& pixel) {
    const auto screens = QGuiApplication::screens();
    return std::any_of(screens.begin(), screens.end(), [&](const QScreen* screen) {
        return QRect(screen->geometry().topLeft(), screen->size() * screen->devicePixelRatio())
            .contains(pixel);
    });
}

void forget(QObject* window) {
    auto& windows = windowsInFront();
    windows.erase(std::remove(windows.begin(), windows.end(), window), windows.end());
    if (!windows.empty()) return;
    UnhookWinEvent(hook);
    hook = nullptr;
}

} // namespace

void comeToFront() {
    for (const auto* const window : windowsInFront()) {
        if (window->isVisible() && isCovered(*window, By::WhatGivesWay))
            SetWindowPos(handleOf(*window), HWND_TOPMOST, 0, 0, 0, 0,
                         SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    }
}

void keepInFront(QWidget& window) {
    window.setWindowFlag(Qt::WindowStaysOnTopHint);
    if (!hook) {
        hook = SetWinEventHook(EVENT_OBJECT_REORDER, EVENT_OBJECT_REORDER, nullptr, onOrderChanged, 0, 0,
                               WINEVENT_OUTOFCONTEXT);
    }
    windowsInFront().push_back(&window);
    QObject::connect(&window, &QObject::destroyed, forget);
}

void keepPanelInFront(QWidget& panel) {
    // Window managers put a full-screen window above all that merely wants to stay on top.
    panel.setWindowFlags(panel.windowFlags() | Qt::FramelessWindowHint | Qt::BypassWindowManagerHint);
    panel.setAttribute(Qt::WA_ShowWithoutActivating);
    keepInFront(panel);
}

Reach reachOf(const QWidget& part) {
    if (!isDesktopThere()) return Reach::There;
    const auto& window = *part.window();
    WINDOWINFO own{sizeof(WINDOWINFO), {}, 0};
    if (!isLegible(window) || !GetWindowInfo(handleOf(window), &own)) return Reach::Nowhere;
    const auto& place = own.rcWindow;
    const auto scale = window.devicePixelRatioF();
    const auto frame = window.geometry().topLeft() - window.frameGeometry().topLeft();
    const QRect area(QPoint(place.left, place.top) + (part.mapTo(&window, QPoint()) + frame) * scale,
                     part.size() * scale);
    const auto middle = area.center();
    if (!isOnScreen(middle) || middle.x() >= place.right || middle.y() >= place.bottom) return Reach::Nowhere;
    const HWND hit = WindowFromPoint({middle.x(), middle.y()});
    WINDOWINFO met{sizeof(WINDOWINFO), {}, 0};
    DWORD process = 0;
    const bool isOwn = hit && GetWindowThreadProcessId(hit, &process) && process == GetCurrentProcessId() &&
                       GetWindowInfo(hit, &met) && isSame(met.rcWindow, place);
    // What lets clicks through hides it all the same, if it comes back again and again.
    const RECT all{area.left(), area.top(), area.right() + 1, area.bottom() + 1};
    return isOwn && !isCovered(window, By::WhatGivesWay, &all) ? Reach::There : Reach::ToACover;
}

bool isWholeOnScreen(const QWidget& window) {
    const auto place = window.geometry();
    const auto isSeen = [](const QPoint& corner) { return QGuiApplication::screenAt(corner) != nullptr; };
    return isSeen(place.topLeft()) && isSeen(place.topRight()) && isSeen(place.bottomLeft()) &&
           isSeen(place.bottomRight());
}

bool canBeRead(const QWidget& window) {
    return window.isVisible() && window.windowHandle()->isExposed() && isLegible(window) &&
           !isCovered(window, By::Anything) && isDesktopThere();
}

bool isAskedElsewhere() {
    const HWND window = GetForegroundWindow();
    // Of a client's windows that may be typed into, only the chat belongs to none that is shown.
    return window && IsWindowVisible(GetWindow(window, GW_OWNER)) && isNeighbours(window);
}

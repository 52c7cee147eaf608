#include "widgets/WritingPlace.h"

#include <QApplication>
#include <QEvent>
#include <QWindow>

#include "sysinfoapi.h"
#include "widgets/Foreground.h"
#include "widgets/dialogs/Dialog.h"
#include "wingdi.h"
#include "winuser.h"

namespace {

// From the change of the window to the click that has caused it.
constexpr qint64 clickMs = 300;

} // namespace

WritingPlace* WritingPlace::_instance = nullptr;

WritingPlace::WritingPlace(QGuiApplication& application)
    : QObject(&application),
      _window(findOthersWindow()),
      _hook(SetWinEventHook(
          EVENT_SYSTEM_FOREGROUND, EVENT_SYSTEM_FOREGROUND, nullptr,
          [](HWINEVENTHOOK, DWORD, HWND, LONG, LONG, DWORD, DWORD) { onForeground(); }, 0, 0,
          WINEVENT_OUTOFCONTEXT)) {
    _instance = this;
    application.installEventFilter(this);
    connect(&application, &QGuiApplication::focusWindowChanged, this, [this] { _sinceChange.start(); });
}

WritingPlace::~WritingPlace() {
    UnhookWinEvent(_hook);
    _instance = nullptr;
}

void WritingPlace::onForeground() {
    if (const HWND window = findOthersWindow(); window && _instance) _instance->_window = window;
}

void WritingPlace::note() {
    const auto* const window = QApplication::activeWindow();
    // Questions come and go.
    if (!window || _sinceChange.elapsed() < clickMs || qobject_cast<const Dialog*>(window)) return;
    _window = reinterpret_cast<HWND>(window->winId());
}

bool WritingPlace::goBack() const {
    return _window && SetForegroundWindow(_window);
}

bool WritingPlace::isGone() const {
    return _window && !IsWindowVisible(_window);
}

bool WritingPlace::isHere() const {
    constexpr std::uint64_t longestRestMs = 60'000, sameTouchMs = 500;
    const auto lastTouch = _hand.GetLastLocalTick();
    return lastTouch <= _lastTouchHere + sameTouchMs || GetTickCount64() - lastTouch > longestRestMs;
}

void WritingPlace::come() {
    _lastTouchHere = GetTickCount64();
}

// What these windows ignore reaches none of their widgets.
bool WritingPlace::eventFilter(QObject* watched, QEvent* event) {
    const auto type = event->type();
    if (!watched->isWidgetType() || (type != QEvent::KeyPress && type != QEvent::MouseButtonPress))
        return false;
    note();
    // A key may be here before the keyboard is.
    if (QApplication::activeWindow()) come();
    return false;
}

#include "common/tasks/TaskSchedulerWin.h"

#include <algorithm>

#include "common/events/EventBus.h"
#include "common/events/SessionChangeEvent.h"
#include "common/tasks/AsioMainLoop.h"
#include "platform/desktop/MessageDescriptor.h"
#include "wtsapi32.h"

using namespace std::chrono_literals;

namespace common {
namespace {

constexpr char windowName[] = "TaskSchedulerWindow";
constexpr UINT_PTR timerId = 360;

// After this time with tasks and messages, the loop's other descriptors have their turn.
constexpr auto longestTurn = 1ms;

void post(SessionChangeEvent change) {
    events::EventBus::instance().post(std::make_shared<events::LogonSessionChangeEvent>(change));
}

} // namespace

std::shared_ptr<TaskSchedulerWin> TaskSchedulerWin::create(std::unique_ptr<ILogger> logger,
                                                           const std::chrono::milliseconds& period,
                                                           std::unique_ptr<IMainLoop> loop) {
    if (!loop) loop = std::make_unique<AsioMainLoop>(std::make_shared<boost::asio::io_context>());
    return std::shared_ptr<TaskSchedulerWin>(
        new TaskSchedulerWin(std::move(logger), period, std::move(loop)));
}

TaskSchedulerWin::TaskSchedulerWin(std::unique_ptr<ILogger> logger, const std::chrono::milliseconds& period,
                                   std::unique_ptr<IMainLoop> loop)
    : TaskScheduler(std::move(logger), period), _loop(std::move(loop)), _loopThread(GetCurrentThreadId()) {
    // An earlier loop of this thread may have left its message to quit.
    MSG leftOver;
    while (PeekMessageW(&leftOver, ThreadMessagesOnly, WM_QUIT, WM_QUIT, PM_REMOVE)) continue;
    makeWindow();
}

TaskSchedulerWin::~TaskSchedulerWin() {
    leaveWindow(_window);
    if (_formerWindow) leaveWindow(_formerWindow);
    UnregisterClassA(windowName, nullptr);
}

void TaskSchedulerWin::makeWindow() {
    WNDCLASSA windowClass{};
    windowClass.lpfnWndProc = windowProc;
    windowClass.lpszClassName = windowName;
    // The window class may exist already.
    RegisterClassA(&windowClass);
    _window = CreateWindowExA(0, windowName, windowName, WS_CAPTION | WS_SYSMENU, 0, 0, 100, 100, nullptr,
                              nullptr, nullptr, nullptr);
    SetWindowLongPtrW(_window, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(this));
    WTSRegisterSessionNotification(_window, NOTIFY_FOR_THIS_SESSION);
}

// Only the thread that made the window can destroy it. On another thread, the window stays, and does nothing.
void TaskSchedulerWin::leaveWindow(HWND window) {
    SetWindowLongPtrW(window, GWLP_USERDATA, 0);
    KillTimer(window, timerId);
    WTSUnRegisterSessionNotification(window);
    DestroyWindow(window);
}

int TaskSchedulerWin::run() {
    if (_loopThread.exchange(GetCurrentThreadId()) != GetCurrentThreadId()) {
        // The window's messages would wait for the other thread.
        _formerWindow = _window;
        leaveWindow(_formerWindow);
        makeWindow();
    }
    // The end of a former loop has stopped its timer.
    repeatNextTime();
    const auto messages = _loop->watch(messageDescriptor(), [this] { takeTurns(); });
    _loop->run();
    return 0;
}

void TaskSchedulerWin::takeTurns() {
    const auto end = std::chrono::steady_clock::now() + longestTurn;
    MSG message;
    while (PeekMessageW(&message, ThreadMessagesOnly, 0, 0, PM_REMOVE) ||
           PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) {
        if (message.message == WM_QUIT) return _loop->stop();
        TranslateMessage(&message);
        DispatchMessageW(&message);
        // The timer has run a task.
        if (message.message != WM_TIMER) runTasks({}, false);
        if (std::chrono::steady_clock::now() >= end) return;
    }
}

void TaskSchedulerWin::onNextTime(Time time) {
    if (time == Never) {
        KillTimer(_window, timerId);
        return;
    }
    // The timer waits for a day at most. It is set again when that is too early.
    const auto now = std::chrono::steady_clock::now();
    const auto delay = time <= now ? 0ms
                                   : std::min<std::chrono::milliseconds>(
                                         24h, std::chrono::floor<std::chrono::milliseconds>(time - now));
    SetTimer(_window, timerId, static_cast<UINT>(delay.count()), nullptr);
}

void TaskSchedulerWin::stop() {
    PostMessageW(_window, WM_CLOSE, 0, 0);
    if (_loopThread == GetCurrentThreadId()) {
        PostQuitMessage(0);
    } else {
        PostThreadMessageW(_loopThread, WM_QUIT, 0, 0);
    }
}

LRESULT TaskSchedulerWin::windowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    if (auto* const scheduler =
            reinterpret_cast<TaskSchedulerWin*>(GetWindowLongPtrW(window, GWLP_USERDATA))) {
        scheduler->onMessage(message, wParam, lParam);
    }
    return DefWindowProcW(window, message, wParam, lParam);
}

void TaskSchedulerWin::onMessage(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_CLOSE:
            logger().info("Close msg received");
            endLoop();
            break;
        case WM_QUERYENDSESSION:
            logger().info("Query End Session msg received: %u", static_cast<DWORD>(lParam));
            if (static_cast<DWORD>(lParam) == ENDSESSION_CLOSEAPP)
                post(SessionChangeEvent::PrepareToShutdown);
            break;
        case WM_ENDSESSION:
            logger().info("End Session msg received: %u", static_cast<DWORD>(lParam));
            onEndSession(wParam == TRUE, static_cast<DWORD>(lParam));
            break;
        case WM_TIMER:
            if (wParam == timerId) runTasks({}, false);
            break;
        case WM_WTSSESSION_CHANGE:
            logger().info("Session Change msg received: %u", static_cast<DWORD>(wParam));
            if (wParam == WTS_SESSION_LOGON) post(SessionChangeEvent::SignedIn);
            if (wParam == WTS_SESSION_LOGOFF) post(SessionChangeEvent::SignedOut);
            if (wParam == WTS_SESSION_LOCK) post(SessionChangeEvent::Locked);
            if (wParam == WTS_SESSION_UNLOCK) post(SessionChangeEvent::Unlocked);
            break;
    }
}

void TaskSchedulerWin::onEndSession(bool isEnding, DWORD flags) {
    // Another program, such as one with an open document, has cancelled the sign-out. Only processes that
    // were asked have prepared for it.
    if (!isEnding && flags != ENDSESSION_CLOSEAPP) return;
    if (flags == ENDSESSION_LOGOFF) {
        post(SessionChangeEvent::SignedOut);
        endLoop();
    } else if (flags == ENDSESSION_CLOSEAPP) {
        logger().info("ENDSESSION_CLOSEAPP received!");
        post(isEnding ? SessionChangeEvent::EndSession : SessionChangeEvent::ShutdownCancelled);
    } else {
        post(SessionChangeEvent::EndSession);
    }
}

void TaskSchedulerWin::endLoop() {
    KillTimer(_window, timerId);
    PostQuitMessage(0);
}

} // namespace common

#include "common/tasks/TaskSchedulerWin.h"

#include <algorithm>

#include "common/events/EventBus.h"
#include "common/events/SessionChangeEvent.h"
#include "wtsapi32.h"

using namespace std::chrono_literals;

namespace common {
namespace {

constexpr char windowName[] = "TaskSchedulerWindow";
constexpr UINT_PTR timerId = 360;

// How long the loop rests when it has found neither a task nor a message. The rests grow while nothing
// happens, since each wake-up costs: a thousand in a second would take some percent of a core from people's
// computers. A new task ends a rest at once.
constexpr auto shortestRest = 1ms;
constexpr auto longestRest = 10ms;

void post(SessionChangeEvent change) {
    events::EventBus::instance().post(std::make_shared<events::LogonSessionChangeEvent>(change));
}

} // namespace

std::shared_ptr<TaskSchedulerWin> TaskSchedulerWin::create(std::unique_ptr<ILogger> logger,
                                                           const std::chrono::milliseconds& period) {
    return std::shared_ptr<TaskSchedulerWin>(new TaskSchedulerWin(std::move(logger), period));
}

TaskSchedulerWin::TaskSchedulerWin(std::unique_ptr<ILogger> logger, const std::chrono::milliseconds& period)
    : TaskScheduler(std::move(logger), period), _loopThread(GetCurrentThreadId()) {
    // What ended an earlier loop of this thread is not meant for this one.
    MSG leftOver;
    while (PeekMessageW(&leftOver, ThreadMessagesOnly, WM_QUIT, WM_QUIT, PM_REMOVE)) continue;

    WNDCLASSA windowClass{};
    windowClass.lpfnWndProc = windowProc;
    windowClass.lpszClassName = windowName;
    if (!RegisterClassA(&windowClass)) return;

    _window = CreateWindowExA(0, windowName, windowName, WS_CAPTION | WS_SYSMENU, 0, 0, 100, 100, nullptr,
                              nullptr, nullptr, nullptr);
    if (!_window) return;
    SetTimer(_window, timerId, static_cast<UINT>(period.count()), nullptr);
    SetWindowLongPtrW(_window, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(this));
    WTSRegisterSessionNotification(_window, NOTIFY_FOR_THIS_SESSION);
}

TaskSchedulerWin::~TaskSchedulerWin() {
    if (!_window) return;
    // A queue's last call may bring the end on another thread, which can't destroy the window.
    SetWindowLongPtrW(_window, GWLP_USERDATA, 0);
    WTSUnRegisterSessionNotification(_window);
    DestroyWindow(_window);
    UnregisterClassA(windowName, nullptr);
}

int TaskSchedulerWin::run(const std::vector<std::string>&) {
    _loopThread = GetCurrentThreadId();
    auto rest = shortestRest;
    while (true) {
        runTasks({}, false);
        MSG message;
        if (!PeekMessageW(&message, ThreadMessagesOnly, 0, 0, PM_REMOVE) &&
            !PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) {
            rest = _hasNews.exchange(false) ? shortestRest : std::min(rest * 2, longestRest);
            waitForTask({}, false, rest);
            continue;
        }
        if (message.message == WM_QUIT) return 0;
        if (message.message != WM_TIMER) _hasNews = true;
        TranslateMessage(&message);
        DispatchMessageW(&message);
    }
}

void TaskSchedulerWin::stop() {
    PostMessageW(_window, WM_CLOSE, 0, 0);
    if (_loopThread == GetCurrentThreadId()) {
        PostQuitMessage(0);
    } else {
        PostThreadMessageW(_loopThread, WM_QUIT, 0, 0);
    }
}

std::uint32_t TaskSchedulerWin::schedule(const std::string& queueName, ITaskQueue::Task task,
                                         const std::chrono::milliseconds& delay,
                                         ITaskQueue::TaskPriority priority) {
    _hasNews = true;
    return TaskScheduler::schedule(queueName, std::move(task), delay, priority);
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

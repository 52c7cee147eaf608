#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "platform/desktop/MessageSignal.h"
#include "winuser.h"

namespace platform {

struct Timer {
    HWND window;
    UINT_PTR id;
    std::chrono::milliseconds period;
    std::chrono::steady_clock::time_point due;
};

// The messages that wait for one thread.
struct MessageQueue {
    std::deque<MSG> sent;
    std::deque<MSG> posted;
    std::optional<int> quitCode;
    std::vector<Timer> timers;
    std::condition_variable arrived;
    // Created when the thread asks for it.
    std::unique_ptr<MessageSignal> signal;

    // Call this when messages have been added or removed.
    void update();
};

struct Window {
    DWORD thread;
    std::wstring className;
    WNDPROC procedure;
    LONG_PTR userData;
    // NOTIFY_FOR_..., when the window has asked for notifications.
    std::optional<DWORD> sessionNotifications;
};

// The windows of this process, and the messages of its threads. The lock is released while a window procedure
// runs.
struct Desktop {
    std::mutex mutex;
    std::map<std::wstring, WNDPROC> classes;
    std::map<HWND, Window> windows;
    std::map<DWORD, MessageQueue> queues;

    // The queue of the calling thread. It exists until the thread ends.
    MessageQueue& ownQueue();
    // Also removes the window's messages.
    void removeWindow(HWND handle);
};

Desktop& desktop();

} // namespace platform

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

// What waits for one thread.
struct MessageQueue {
    std::deque<MSG> sent;
    std::deque<MSG> posted;
    std::optional<int> quitCode;
    std::vector<Timer> timers;
    std::condition_variable arrived;
    // Once the thread has asked for it.
    std::unique_ptr<MessageSignal> signal;

    // To be called when there is something new, and when there is nothing more.
    void update();
};

struct Window {
    DWORD thread;
    std::wstring className;
    WNDPROC procedure;
    LONG_PTR userData;
    // NOTIFY_FOR_..., once it has asked for them.
    std::optional<DWORD> sessionNotifications;
};

// The windows of this process and the messages of its threads. Window procedures run without the lock.
struct Desktop {
    std::mutex mutex;
    std::map<std::wstring, WNDPROC> classes;
    std::map<HWND, Window> windows;
    std::map<DWORD, MessageQueue> queues;

    // The calling thread's, which exists from now until the thread ends.
    MessageQueue& ownQueue();
    // With what waits for it.
    void removeWindow(HWND handle);
};

Desktop& desktop();

} // namespace platform

#pragma once

#include <atomic>

#include "common/tasks/TaskScheduler.h"
#include "windows.h"

namespace common {

// The main loop of a process: alternates between tasks and window messages. Its hidden window hears what
// happens to the Windows session and tells it on the event bus, and its timer keeps tasks running inside
// modal message loops.
//
// Created and run on the main thread, once per process; stop may be called from any thread, also before run.
class TaskSchedulerWin final : public TaskScheduler {
public:
    static std::shared_ptr<TaskSchedulerWin> create(std::unique_ptr<ILogger> logger,
                                                    const std::chrono::milliseconds& period);
    ~TaskSchedulerWin() override;

    // ITaskScheduler
    int run(const std::vector<std::string>& arguments) override;
    void stop() override;

    // ITaskSchedulerController
    std::uint32_t schedule(const std::string& queueName, ITaskQueue::Task task,
                           const std::chrono::milliseconds& delay,
                           ITaskQueue::TaskPriority priority) override;

private:
    TaskSchedulerWin(std::unique_ptr<ILogger> logger, const std::chrono::milliseconds& period);

    static LRESULT windowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    void onMessage(UINT message, WPARAM wParam, LPARAM lParam);
    void onEndSession(bool isEnding, DWORD flags);
    void endLoop();

    // Null when the window could not be made; the loop then works without timer and session events.
    HWND _window = nullptr;
    std::atomic<DWORD> _loopThread;
    // A task or a message has come since the loop last rested.
    std::atomic<bool> _hasNews = false;
};

} // namespace common

#pragma once

#include <atomic>

#include "common/tasks/TaskScheduler.h"
#include "windows.h"

namespace common {

// The main loop of a process: tasks, window messages and what else the thread waits for take turns. Its
// hidden window hears what happens to the Windows session and tells it on the event bus.
//
// The next task is a timer of that window. So whatever loop pumps the thread's messages, a modal one too,
// runs the tasks, and one wait is enough for all.
//
// Made and run once per process, mostly on the main thread; a service runs it on the thread that it is given.
// stop may be called from any thread, also before run.
class TaskSchedulerWin final : public TaskScheduler {
public:
    // Without a loop it gets one that waits for nothing else.
    static std::shared_ptr<TaskSchedulerWin> create(std::unique_ptr<ILogger> logger,
                                                    const std::chrono::milliseconds& period,
                                                    std::unique_ptr<IMainLoop> loop = {});
    ~TaskSchedulerWin() override;

    // ITaskScheduler
    int run(const std::vector<std::string>& arguments) override;
    void stop() override;
    IMainLoop& mainLoop() override { return *_loop; }

private:
    TaskSchedulerWin(std::unique_ptr<ILogger> logger, const std::chrono::milliseconds& period,
                     std::unique_ptr<IMainLoop> loop);

    // TaskScheduler
    void onNextTime(Time time) override;

    void makeWindow();
    static void leaveWindow(HWND window);
    void takeTurns();

    static LRESULT windowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    void onMessage(UINT message, WPARAM wParam, LPARAM lParam);
    void onEndSession(bool isEnding, DWORD flags);
    void endLoop();

    const std::unique_ptr<IMainLoop> _loop;
    std::atomic<HWND> _window = nullptr;
    // That of the thread which made the scheduler, when the loop runs on another one.
    HWND _formerWindow = nullptr;
    std::atomic<DWORD> _loopThread;
};

} // namespace common

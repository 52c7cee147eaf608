#pragma once

#include <atomic>

#include "common/tasks/TaskScheduler.h"
#include "windows.h"

namespace common {

// The main loop of a process, for tasks, window messages and other descriptors. Its hidden window gets the
// changes of the Windows session, and posts them on the event bus.
//
// The next task is a timer of that window. So every loop that handles the thread's messages also runs the
// tasks, such as a dialog's.
//
// Make and run it once in a process, mostly on the main thread. A service runs it on the service's thread.
// Any thread may call stop, also before run.
class TaskSchedulerWin final : public TaskScheduler {
public:
    // Without a loop, it only waits for tasks and messages.
    static std::shared_ptr<TaskSchedulerWin> create(std::unique_ptr<ILogger> logger,
                                                    const std::chrono::milliseconds& period,
                                                    std::unique_ptr<IMainLoop> loop = {});
    ~TaskSchedulerWin() override;

    // ITaskScheduler
    int run() override;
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
    // The loop of the thread that made the scheduler, when run is called on another one.
    HWND _formerWindow = nullptr;
    std::atomic<DWORD> _loopThread;
};

} // namespace common

#pragma once

#include <functional>
#include <memory>
#include <string>

#include "common/logging/Logger.h"
#include "common/tasks/ITaskQueue.h"
#include "windows.h"

namespace solvane::processchecker {

// Runs the process as a Windows service. The first thread stays with Windows, and the work has a thread of
// its own, which gets all control requests. There is one in a process.
class ServiceWrap {
public:
    using Callback = std::function<void()>;
    // False when the work is not done. The service then ends with an error, so that Windows starts it again,
    // unless an administrator has stopped it.
    using Work = std::function<bool()>;

    // The queue must belong to the loop that `start` runs.
    ServiceWrap(std::wstring serviceName, std::unique_ptr<common::ITaskQueue> taskQueue);
    ~ServiceWrap();

    // Returns when the service has stopped. `start` does the work and returns when it is over. `finish` asks
    // it to return, and may be called more than once.
    void run(Work start, Callback finish);

private:
    static void serviceMain(DWORD count, LPWSTR* arguments);
    static DWORD controlHandler(DWORD control, DWORD eventType, void* data, void* context);

    void work(DWORD count, LPWSTR* arguments);
    void handleControl(DWORD control, DWORD eventType, DWORD session);
    void serviceControlStop();
    void serviceControlShutdown();
    void onSessionChange(DWORD eventType, DWORD session);
    void setState(DWORD state);
    void sendStatus();

    common::Logger _logger{"ServiceWrap"};
    std::wstring _serviceName;
    const std::unique_ptr<common::ITaskQueue> _taskQueue;
    SERVICE_STATUS_HANDLE _statusHandle = nullptr;
    SERVICE_STATUS _status{};
    Work _startCallback;
    Callback _finishCallback;
    DWORD _starterPid = 0;
    bool _isStopMeant = false;
};

// The process checker ends all main processes before it starts the first one, and the launcher that has
// started it is of the same program. So this gives the launcher 50 seconds to end by itself. 0 stands for
// none.
void waitForStarterProcess(DWORD processId, common::ILogger& logger);

} // namespace solvane::processchecker

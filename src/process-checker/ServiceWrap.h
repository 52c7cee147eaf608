#pragma once

#include <functional>
#include <memory>
#include <string>

#include "common/logging/Logger.h"
#include "common/tasks/ITaskQueue.h"
#include "windows.h"

namespace solvane::processchecker {

// Lets the process run as a Windows service. The first thread stays with the service control manager; the
// work, and every control request, run on the service's thread. One in a process.
class ServiceWrap {
public:
    using Callback = std::function<void()>;
    // False when there is more to do: unless an administrator has stopped the service, it ends with an error
    // then, and Windows starts it again.
    using Work = std::function<bool()>;

    // The queue belongs to the loop that the start callback runs.
    ServiceWrap(std::wstring serviceName, std::unique_ptr<common::ITaskQueue> taskQueue);
    ~ServiceWrap();

    // Returns when the service has stopped. `start` does the service's work and returns when it is over,
    // `finish` asks for that and may come more than once.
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

} // namespace solvane::processchecker

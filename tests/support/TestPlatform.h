#pragma once

#include <chrono>
#include <functional>
#include <memory>

#include "common/logging/Logger.h"
#include "common/tasks/TaskSchedulerWin.h"
#include "qt-platform/QtCorePlatform.h"
#include "support/TestMachine.h"

// A Qt platform with a scheduler.
class RunningPlatform {
public:
    explicit RunningPlatform(common::credentialstorage::ICredentialStorage* storage = nullptr)
        : _platform(_scheduler.get(), storage, "test") {}

    QtCorePlatform& operator*() { return _platform; }
    QtCorePlatform* operator->() { return &_platform; }
    common::ITaskScheduler& scheduler() { return *_scheduler; }

    // Runs the main loop until the condition is true. Returns false after the time limit.
    bool runUntil(const std::function<bool()>& condition,
                  std::chrono::milliseconds limit = std::chrono::seconds(30)) {
        const auto end = std::chrono::steady_clock::now() + limit;
        _scheduler->runWhile([&] { return !condition() && std::chrono::steady_clock::now() < end; });
        return condition();
    }

private:
    const std::shared_ptr<common::ITaskScheduler> _scheduler = common::TaskSchedulerWin::create(
        std::make_unique<common::Logger>("TaskScheduler"), std::chrono::milliseconds(1));
    QtCorePlatform _platform;
};

// The same on a new simulated machine.
class TestPlatform : private TestMachine, public RunningPlatform {
public:
    using RunningPlatform::RunningPlatform;
    using TestMachine::folder;
};

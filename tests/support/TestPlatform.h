#pragma once

#include <chrono>
#include <memory>

#include "common/Logger.h"
#include "common/TaskSchedulerWin.h"
#include "qt-platform/QtCorePlatform.h"
#include "support/TestMachine.h"

// A Qt platform with what it needs.
class RunningPlatform {
public:
    QtCorePlatform& operator*() { return _platform; }
    QtCorePlatform* operator->() { return &_platform; }

private:
    const std::shared_ptr<common::ITaskScheduler> _scheduler = common::TaskSchedulerWin::create(
        std::make_unique<common::Logger>("TaskScheduler"), std::chrono::milliseconds(1));
    QtCorePlatform _platform{_scheduler.get(), nullptr, "test"};
};

// The same on a machine of its own.
class TestPlatform : private TestMachine, public RunningPlatform {
public:
    using TestMachine::folder;
};

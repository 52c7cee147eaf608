/*
 * Runs a TaskSchedulerWin on a QtMainLoop, to check that tasks and Qt's own events share the main
 * thread. Each test pushes its tasks first and then calls run(), which blocks until one of the
 * tasks calls stop(). The tasks leave their findings in local variables, which are checked after
 * run() has returned.
 */
#include "qt-platform/QtMainLoop.h"

#include <sys/resource.h>

#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QTimer>
#include <catch2/catch.hpp>
#include <chrono>
#include <thread>

#include "common/logging/Logger.h"
#include "common/tasks/TaskSchedulerWin.h"
#include "support/MachineScreen.h"
#include "support/TestMachine.h"

using namespace std::chrono_literals;

namespace {

struct Fixture {
    const TestMachine machine;
    const MachineScreen screen;
    char name[5] = "test";
    char* arguments[2] = {name, nullptr};
    // QApplication keeps references to the argument count and the array, so they are members
    // declared before it and outlive it.
    int argumentCount = 1;
    const QApplication application{argumentCount, arguments};
    // A widget needs an existing QApplication, so the window is declared after it and destroyed
    // before it.
    QLabel window{"What the customer sees"};
    const std::shared_ptr<common::TaskSchedulerWin> scheduler = common::TaskSchedulerWin::create(
        std::make_unique<common::Logger>("TaskScheduler"), 10ms, std::make_unique<QtMainLoop>());
    const std::unique_ptr<common::ITaskQueue> queue = scheduler->createTaskQueue("Queue");

    Fixture() { window.show(); }

    void push(std::function<void()> work, std::int64_t delayMs = 0) { queue->push(std::move(work), delayMs); }
};

// How often the calling thread has slept.
long sleeps() {
    // Counts voluntary context switches, which happen when a thread gives up the processor to
    // wait.
    rusage usage{};
    getrusage(RUSAGE_THREAD, &usage);
    return usage.ru_nvcsw;
}

} // namespace

TEST_CASE_METHOD(Fixture, "with a window on the screen the main thread sleeps until there is work") {
    long before = 0, after = 0;
    // After this time, the window is visible.
    push([&] { before = sleeps(); }, 1000);
    push([&] { after = sleeps(); }, 3000);
    bool ran = false;
    push(
        [&] {
            // The push comes from another thread, so it has to wake a main thread that may be
            // asleep. The join only waits for the push, as the task itself runs later on the main
            // thread.
            std::thread([&] {
                push([&] {
                    ran = true;
                    scheduler->stop();
                });
            }).join();
        },
        3001);
    CHECK(scheduler->run() == 0);
    CHECK(ran);
    // The two samples are 2000 ms apart. A loop that woke every 10 ms would sleep about 200 times
    // in between.
    CHECK(after - before <= 5);
}

TEST_CASE_METHOD(Fixture, "tasks go on while a dialog is open, and the end of the loop closes it") {
    QDialog dialog;
    bool isOpenFromEvent = GENERATE(false, true);
    bool ranInDialog = false, wasClosed = false;
    const auto open = [&] {
        // Pushed before exec() blocks, so this task can only run from the dialog's nested event
        // loop.
        push([&] {
            ranInDialog = dialog.isVisible();
            // Push a delayed task from another thread.
            std::thread([&] { push([&] { scheduler->stop(); }, 50); }).join();
        });
        dialog.exec();
        wasClosed = true;
    };
    if (isOpenFromEvent) {
        QTimer::singleShot(0, open);
    } else {
        push(open);
    }
    scheduler->run();
    CHECK(ranInDialog);
    CHECK(wasClosed);
}

TEST_CASE_METHOD(Fixture, "the last window may close, and what a task releases is deleted") {
    bool isDeleted = false;
    push([&] {
        // deleteLater() only takes effect when an event loop handles it, so the scheduler's loop
        // has to do that before the stop 200 ms later.
        auto* const object = new QObject;
        QObject::connect(object, &QObject::destroyed, [&] { isDeleted = true; });
        object->deleteLater();
        window.close();
    });
    push([&] { scheduler->stop(); }, 200);
    scheduler->run();
    CHECK(isDeleted);
}

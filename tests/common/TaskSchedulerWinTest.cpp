#include "common/tasks/TaskSchedulerWin.h"

#include <algorithm>
#include <catch2/catch.hpp>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <string>
#include <thread>
#include <vector>

#include "common/events/EventBus.h"
#include "common/events/SessionChangeEvent.h"
#include "common/logging/Logger.h"
#include "platform/desktop/MachineMessages.h"
#include "platform/system/Identity.h"
#include "support/Built.h"
#include "support/ForkedProcess.h"
#include "support/LogLines.h"
#include "support/TestMachine.h"

using namespace std::chrono_literals;
using common::SessionChangeEvent;
using common::TaskSchedulerWin;

namespace {

std::shared_ptr<TaskSchedulerWin> makeScheduler() {
    return TaskSchedulerWin::create(std::make_unique<common::Logger>("TaskScheduler"), 10ms);
}

struct Fixture {
    const TestMachine machine;
    std::shared_ptr<TaskSchedulerWin> scheduler = makeScheduler();
    std::unique_ptr<common::ITaskQueue> queue = scheduler->createTaskQueue("Queue");
};

// The names of the session changes on the event bus.
class Changes {
public:
    Changes()
        : _connection(common::events::EventBus::instance().subscribe(
              common::events::LogonSessionChangeEvent::Type, [this](auto event) {
                  names.push_back(
                      toString(static_cast<common::events::LogonSessionChangeEvent&>(*event).change));
              })) {}

    std::vector<std::string> names;

private:
    const boost::signals2::scoped_connection _connection;
};

using Names = std::vector<std::string>;

} // namespace

TEST_CASE_METHOD(Fixture, "stop ends the loop, from wherever and whenever it comes") {
    SECTION("another thread, before the loop") {
        std::thread([&] { scheduler->stop(); }).join();
        CHECK(scheduler->run() == 0);
    }
    SECTION("another thread, during the loop") {
        std::thread stopping;
        queue->push([&] { stopping = std::thread([&] { scheduler->stop(); }); });
        CHECK(scheduler->run() == 0);
        stopping.join();
    }
    SECTION("a task") {
        bool returned = false;
        queue->push([&] {
            scheduler->stop();
            returned = true;
        });
        CHECK(scheduler->run() == 0);
        CHECK(returned);
    }
    SECTION("the end of the last queue") {
        queue->push([&] { queue.reset(); });
        CHECK(scheduler->run() == 0);
    }
}

TEST_CASE_METHOD(Fixture, "a second scheduler has its own tasks and its own end") {
    const auto second = makeScheduler();
    const auto secondQueue = second->createTaskQueue("Queue");
    bool ran = false;
    queue->push([&] { ran = true; });
    secondQueue->push([&] { second->stop(); }, 5);
    std::thread([&] { CHECK(second->run() == 0); }).join();
    CHECK_FALSE(ran);
    queue->finish([] {}, true);
}

TEST_CASE_METHOD(Fixture, "the loop may run on another thread than the one that made the scheduler") {
    int runs = 0;
    queue->push([&] { ++runs; });
    queue->push(
        [&] {
            ++runs;
            scheduler->stop();
        },
        20);
    std::thread([&] { scheduler->run(); }).join();
    CHECK(runs == 2);
}

TEST_CASE_METHOD(Fixture, "what ended one loop does not end the next scheduler's") {
    scheduler->stop();
    std::thread([&] { scheduler->stop(); }).join();
    CHECK(scheduler->run() == 0);
    scheduler.reset();

    const auto next = makeScheduler();
    const auto nextQueue = next->createTaskQueue("Next");
    int runs = 0;
    nextQueue->push([&](bool& runAgain, std::uint32_t) {
        runAgain = ++runs < 5;
        if (!runAgain) next->stop();
    });
    next->run();
    CHECK(runs == 5);
}

TEST_CASE_METHOD(Fixture, "a loop that runs again after a sign-out goes on with the tasks that wait") {
    bool ran = false;
    queue->push(
        [&] { platform::postToProcess(GetCurrentProcessId(), WM_ENDSESSION, TRUE, ENDSESSION_LOGOFF); });
    queue->push(
        [&] {
            ran = true;
            scheduler->stop();
        },
        100);
    scheduler->run();
    REQUIRE_FALSE(ran);
    scheduler->run();
    CHECK(ran);
}

TEST_CASE_METHOD(Fixture, "tasks keep running while something else pumps the messages") {
    bool ran = false;
    queue->push([&] { ran = true; }, 30);
    const auto deadline = std::chrono::steady_clock::now() + 20s;
    MSG message;
    while (!ran && std::chrono::steady_clock::now() < deadline && GetMessageW(&message, nullptr, 0, 0) > 0) {
        DispatchMessageW(&message);
    }
    CHECK(ran);
}

TEST_CASE("what happens to the session arrives as events") {
    struct Case {
        UINT message;
        WPARAM wParam;
        LPARAM lParam;
        Names events;
        const char* log;
    };
    constexpr DWORD session = 3;
    const auto test = GENERATE(values<Case>({
        {WM_WTSSESSION_CHANGE, WTS_SESSION_LOCK, session, {"Locked"}, "Session Change msg received: 7"},
        {WM_WTSSESSION_CHANGE, WTS_SESSION_UNLOCK, session, {"Unlocked"}, "Session Change msg received: 8"},
        {WM_WTSSESSION_CHANGE, WTS_SESSION_LOGON, session, {"SignedIn"}, "Session Change msg received: 5"},
        {WM_WTSSESSION_CHANGE, WTS_SESSION_LOGOFF, session, {"SignedOut"}, "Session Change msg received: 6"},
        {WM_WTSSESSION_CHANGE, WTS_REMOTE_CONNECT, session, {}, "Session Change msg received: 3"},
        {WM_QUERYENDSESSION, 0, 0, {}, "Query End Session msg received: 0"},
        {WM_QUERYENDSESSION,
         0,
         ENDSESSION_CLOSEAPP,
         {"PrepareToShutdown"},
         "Query End Session msg received: 1"},
        {WM_ENDSESSION, 0, ENDSESSION_CLOSEAPP, {"ShutdownCancelled"}, "ENDSESSION_CLOSEAPP received!"},
        {WM_ENDSESSION, 1, ENDSESSION_CLOSEAPP, {"EndSession"}, "ENDSESSION_CLOSEAPP received!"},
        {WM_ENDSESSION, 1, 0, {"EndSession"}, "End Session msg received: 0"},
        {WM_ENDSESSION, 0, 0, {}, "End Session msg received: 0"},
        {WM_ENDSESSION, 0, ENDSESSION_LOGOFF, {}, "End Session msg received: 2147483648"},
    }));
    setenv(platform::identityVariable.data(), toText(platform::systemIdentity(session)).c_str(), 1);
    const TestMachine machine;
    const LogLines log;
    const Changes changes;
    const auto scheduler = makeScheduler();

    CHECK(platform::postToSession(session, test.message, test.wParam, test.lParam) == 1);
    CHECK(platform::postToProcess(GetCurrentProcessId(), WM_CLOSE, 0, 0));
    scheduler->run();
    unsetenv(platform::identityVariable.data());

    CHECK(changes.names == test.events);
    CHECK(log.find(test.log).size() == 1);
    CHECK(log.find("Close msg received").size() == 1);
}

TEST_CASE_METHOD(Fixture, "the user at the computer locks, comes back and signs out, which ends the loop") {
    Changes changes;
    std::thread user([] {
        for (const auto* command : {"lock", "unlock", "sign-out"}) {
            CHECK(std::system((built("tools/machine") + ' ' + command + " > /dev/null").c_str()) == 0);
        }
    });
    scheduler->run();
    user.join();
    // The end of the session and the sign-out itself may both be heard.
    changes.names.erase(std::unique(changes.names.begin(), changes.names.end()), changes.names.end());
    CHECK(changes.names == Names{"Locked", "Unlocked", "SignedOut"});
}

TEST_CASE("SIGTERM ends a process in good order") {
    const TestMachine machine;
    ForkedProcess process([](const ForkedProcess::Tell& tell) {
        const auto scheduler = makeScheduler();
        const auto queue = scheduler->createTaskQueue("Queue");
        queue->push([&] { tell("running"); });
        scheduler->run();
        tell("ended");
        return 7;
    });
    REQUIRE(process.hear() == "running");
    process.signal(SIGTERM);
    CHECK(process.hear() == "ended");
    CHECK(process.wait() == 7);
}

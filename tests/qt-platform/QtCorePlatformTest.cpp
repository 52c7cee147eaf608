/*
 * Tests of a platform's life: how it stops, what becomes of Qt's messages, and whether the process
 * can end while threads are still busy. Tests that read the log create their LogLines before the
 * platform, so it can still be read once the platform is gone. Cases in which a process has to end
 * run in a forked or newly started one.
 */
#include <openssl/err.h>

#include <atomic>
#include <catch2/catch.hpp>
#include <chrono>
#include <cstdlib>
#include <future>
#include <string>
#include <thread>

#include <QLoggingCategory>

#include "common/Folders.h"
#include "support/Anybody.h"
#include "support/ForkedProcess.h"
#include "support/LogLines.h"
#include "support/TestPlatform.h"

using namespace std::chrono_literals;

TEST_CASE("A platform stops once, and Qt's messages are dropped from then on") {
    LogLines log;
    {
        TestPlatform platform;
        // Two calls and the destructor after them must log one stop between them.
        platform->shutdown();
        platform->shutdown();
    }
    CHECK(log.count("stopping") == 1);
    CHECK(log.count("main loop finished with result 0") == 1);
    qWarning("nobody listens any more");
    CHECK(log.count("nobody listens") == 0);
}

TEST_CASE("Qt's messages reach the log with their category") {
    LogLines log;
    const TestPlatform platform;
    const QLoggingCategory category("Sockets");
    qCWarning(category, "closed");
    qWarning("plain");
    CHECK(log.count("[ Sockets ] closed") == 1);
    CHECK(log.count("[ default ] plain") == 1);
}

TEST_CASE("Threads that have used OpenSSL can end together with their process") {
    for (int round = 0; round < 40; ++round) {
        ForkedProcess process([](const auto&) -> int {
            constexpr int count = 24;
            std::atomic<int> ready = 0;
            // The detached threads may still read this while the process exits. It is static, and
            // ready stays valid too, because std::exit does not unwind this stack frame.
            static std::atomic<bool> mayEnd = false;
            for (int i = 0; i < count; ++i) {
                std::thread([&ready, i] {
                    ERR_clear_error();
                    ++ready;
                    while (!mayEnd) std::this_thread::yield();
                    // Thread i ends 20 * i microseconds after the signal, so the 24 ends are
                    // spread over 0 to 460 microseconds and can fall into the cleanup that
                    // std::exit runs.
                    std::this_thread::sleep_for(std::chrono::microseconds(20 * i));
                }).detach();
            }
            while (ready < count) std::this_thread::yield();
            mayEnd = true;
            std::exit(0);
        });
        REQUIRE(process.wait() == 0);
    }
}

TEST_CASE("A Qt thread that never comes back does not keep the process from ending") {
    LogLines log;
    auto platform = std::make_unique<TestPlatform>();
    std::promise<void> blocked;
    auto server = (*platform)->createLocalSocketServer("server", anybody);
    server->setMessageHandler([&blocked](const std::string&) {
        blocked.set_value();
        // The atomic keeps the compiler from treating the endless loop as one that may be removed.
        for (std::atomic<bool> busy = true; busy;) continue;
    });
    auto socket = (*platform)->createLocalSocket(anybody);
    socket->connectSocket("server");
    socket->writeData("message");
    // Without this wait the platform could stop before the handler blocks its thread.
    blocked.get_future().wait();
    // The handler is still running, so the server and its client are leaked rather than destroyed.
    static_cast<void>(server.release());
    static_cast<void>(socket.release());

    const auto start = std::chrono::steady_clock::now();
    platform.reset();
    const auto duration = std::chrono::steady_clock::now() - start;
    CHECK(duration > 4900ms);
    CHECK(duration < 20s);
    CHECK(log.count("main loop didn't stop in 5000 ms") == 1);
}

// Not a test, but the process of the next test.
TEST_CASE("two platforms", "[.]") {
    // The tag [.] hides this case from a normal run, so it has to be asked for by name.
    const RunningPlatform first;
    const RunningPlatform second;
}

TEST_CASE("A second platform ends the process") {
    const TestMachine machine;
    const auto command = common::util::getModulePath().string() + " \"two platforms\" > /dev/null 2>&1";
    CHECK(std::system(command.c_str()) != 0);
}

TEST_CASE("The time zone has a name") {
    setenv("TZ", "Europe/Berlin", 1);
    CHECK(getSystemTimeZoneName() == "Central European Standard Time");
}

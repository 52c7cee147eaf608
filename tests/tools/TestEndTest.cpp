// When a test ends, in whatever way, all processes that it has started end, too.

#include <poll.h>
#include <sys/wait.h>
#include <unistd.h>

#include <catch2/catch.hpp>
#include <csignal>

#include "support/HostPrograms.h"

[[noreturn]] void hangForEver() {
    for (;;) pause();
}

// The tests below run this test, and check what it leaves behind.
TEST_CASE("A test starts a program that leaves it", "[.leaves]") {
    const std::string end = std::getenv("TEST_END");
    // This process is detached, and ignores polite signals.
    runOnHost("setsid sh -c 'trap \"\" HUP INT TERM; sleep 1000 & echo >&3'");
    if (end == "failure") FAIL();
    if (end == "crash") std::abort();
    if (end == "hang") hangForEver();
    if (end != "success") pause();
}

TEST_CASE("A test that hangs says where, and ends") {
    const auto said = outputOf("env -u TEST_IS_KEPT TEST_END=hang TEST_PATIENCE=1 /proc/" +
                               std::to_string(getpid()) + "/exe '[.leaves]' 2>&1 3>&1");
    INFO(said);
    CHECK(said.find("hangForEver") != std::string::npos);
    CHECK(said.find("TestEndTest.cpp:") != std::string::npos);
}

TEST_CASE("However a test ends, nothing stays of what it has started") {
    const std::pair<std::string, int> ends[] = {{"success", 0},       {"failure", 0},
                                                {"crash", 0},         {"killed", SIGKILL},
                                                {"told to", SIGTERM}, {"interrupted", SIGINT}};
    for (const auto& [end, signal] : ends) {
        INFO(end);
        // The pipe is closed when the last process with it has ended.
        int alive[2];
        REQUIRE(pipe(alive) == 0);
        const pid_t test = fork();
        if (test == 0) {
            setenv("TEST_END", end.c_str(), 1);
            unsetenv("TEST_IS_KEPT");
            dup2(alive[1], 3);
            for (const int extra : alive) {
                if (extra != 3) close(extra);
            }
            execl("/proc/self/exe", "test", "[.leaves]", "--out", "/dev/null", nullptr);
            _exit(99);
        }
        close(alive[1]);
        char line = 0;
        REQUIRE(read(alive[0], &line, 1) == 1);
        if (signal != 0) kill(test, signal);

        pollfd left{alive[0], POLLIN, 0};
        CHECK(poll(&left, 1, 10'000) == 1);
        CHECK(read(alive[0], &line, 1) == 0);
        close(alive[0]);
        int status = 0;
        waitpid(test, &status, 0);
        CHECK((status == 0) == (end == "success"));
    }
}

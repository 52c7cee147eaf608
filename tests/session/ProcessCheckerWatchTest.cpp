#include "session/ProcessCheckerWatch.h"

#include <catch2/catch.hpp>
#include <chrono>
#include <filesystem>
#include <iterator>
#include <thread>

#include "support/ManualTaskQueue.h"
#include "winbase.h"

using solvane::service::ProcessCheckerWatch;
using namespace std::chrono_literals;

namespace {

auto countThreads() {
    return std::distance(std::filesystem::directory_iterator("/proc/self/task"), {});
}

} // namespace

TEST_CASE("An agent's sessions leave nobody behind who waits for its process checker") {
    ManualTaskQueue queue;
    const auto before = countThreads();
    for (int session = 0; session < 5; ++session)
        ProcessCheckerWatch watch(GetCurrentProcessId(), queue, [] { FAIL("it runs"); });
    CHECK(countThreads() > before);
    for (int i = 0; i < 150 && countThreads() > before; ++i) std::this_thread::sleep_for(100ms);
    CHECK(countThreads() == before);
    CHECK_FALSE(queue.hasTasks());
}

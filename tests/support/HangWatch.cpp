#include "support/HangWatch.h"

#include <dlfcn.h>
#include <execinfo.h>
#include <sys/mman.h>

#include <atomic>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <iterator>
#include <new>

namespace {

using Clock = std::chrono::steady_clock;
using Moment = std::atomic<Clock::rep>;

std::chrono::seconds patience{0};
// The test and its keeper share this memory.
Moment* lastProgress = nullptr;

// Prints the stack as "function at file:line".
void tellWhere(int) {
    std::fprintf(stderr, "\nHangs: nothing new for %d seconds. It is here:\n",
                 static_cast<int>(patience.count()));
    void* frames[64];
    const int count = backtrace(frames, std::size(frames));
    // Skip this function and its caller.
    for (int i = 2; i < count; ++i) {
        Dl_info place{};
        if (!dladdr(frames[i], &place) || !place.dli_fname) continue;
        // The return address is the one after the call.
        const auto offset = static_cast<char*>(frames[i]) - static_cast<char*>(place.dli_fbase) - 1;
        char command[4096];
        std::snprintf(command, sizeof command, "addr2line -Cfps -e '%s' %#tx >&2", place.dli_fname, offset);
        if (std::system(command) != 0) std::fprintf(stderr, "%s+%#tx\n", place.dli_fname, offset);
    }
    // At this signal, Catch prints the last check.
    std::abort();
}

} // namespace

void prepareHangWatch() {
    const auto* const text = std::getenv("TEST_PATIENCE");
    patience = std::chrono::seconds(text ? std::atoi(text) : 0);
    if (patience.count() == 0) return;
    void* const memory =
        mmap(nullptr, sizeof(Moment), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    if (memory == MAP_FAILED) return;
    lastProgress = new (memory) Moment;
    noteProgress();
    // The first call loads a library, which is not allowed in a signal handler.
    void* frame = nullptr;
    backtrace(&frame, 1);
    std::signal(SIGUSR2, tellWhere);
}

void noteProgress() {
    if (lastProgress) *lastProgress = Clock::now().time_since_epoch().count();
}

void lookForHang(pid_t test) {
    if (!lastProgress || Clock::now().time_since_epoch() - Clock::duration(*lastProgress) < patience) return;
    kill(test, SIGUSR2);
    // Signal only once. If the test does not end, ctest ends it.
    lastProgress = nullptr;
}

/*
 * Takes a ChannelWatch through a whole session on a task queue that is advanced by hand, so
 * minutes pass without waiting. Page plays the owner of the watch: it counts pings and monitor
 * lists and keeps the reported failures in order. The steps build on one another, because the
 * watch, the queue and the counters live through the whole test, so a changed delay also moves the
 * state in which the next step begins.
 */
#include "remote-control/ChannelWatch.h"

#include <catch2/catch.hpp>

#include "common/logging/Logger.h"
#include "support/ManualTaskQueue.h"

using interprocess::ipcmessages::FatalError;

namespace {

class Page final : public rc::ChannelWatch::Owner {
public:
    void sendPing() override { ++pings; }
    void sendMonitorList() override { ++monitorLists; }
    void reportChannelFailure(FatalError::Type type, const char*) override { failures.push_back(type); }

    int pings = 0;
    int monitorLists = 0;
    std::vector<FatalError::Type> failures;
};

} // namespace

TEST_CASE("A page that never answers is reported after a minute, one that falls silent after three looks") {
    common::Logger logger("Test");
    common::metrics::LocalSocketMetricsCollector metrics(logger);
    ManualTaskQueue queue;
    Page page;
    rc::ChannelWatch watch(page, queue, logger, metrics);

    watch.start();
    queue.advance(10'000);
    CHECK(page.pings == 0);

    watch.setConnected(true);
    queue.advance(59'000);
    CHECK(page.failures.empty());
    queue.advance(60'000);
    CHECK(page.failures == std::vector{FatalError::Type::DataChannelInitFailed});
    CHECK(page.monitorLists == 0);

    watch.noteTraffic();
    queue.advance(500);
    CHECK(page.monitorLists == 1);
    const int pings = page.pings;
    // A technician's page that answers each ping is never reported.
    for (int look = 0; look < 20; ++look) {
        const int before = page.pings;
        queue.advance(5'000);
        if (page.pings > before) watch.noteTraffic();
    }
    // Twenty looks of 5'000 are 100'000 in all, and ten pings in that time mean one for each
    // 10'000.
    CHECK(page.pings == pings + 10);
    CHECK(page.failures.size() == 1);

    queue.advance(20'000);
    CHECK(page.failures.size() == 2);
    CHECK(page.failures.back() == FatalError::Type::DataChannelConnectionLost);
    queue.advance(60'000);
    CHECK(page.failures.size() == 2);

    // The watch stops while the session is on hold. After two starts, it still runs only once.
    watch.stop();
    watch.start();
    watch.stop();
    // Stopping leaves a task in the queue. It has to run out without queueing another one.
    CHECK(queue.nextDelay() >= 0);
    queue.advance(10'000);
    CHECK(queue.nextDelay() == -1);
    watch.start();
    const int resumed = page.pings;
    queue.advance(1'000);
    CHECK(page.pings == resumed + 3);
}

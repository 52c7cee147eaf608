// A process of an installation that reports events and ends:
//   TelemetrySender APPLICATION FIRST COUNT [stay]
// Their numbers begin with FIRST. Asked to stay, it lives on until it is killed. It prints the longest time
// that an event has taken of the thread that reported it.

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <limits>
#include <memory>

#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "common/params/ComputerParams.h"
#include "common/params/Params.h"
#include "common/tasks/TaskSchedulerWin.h"
#include "qt-platform/QtCorePlatform.h"
#include "synchapi.h"
#include "telemetry/LoggingSetup.h"

int main(int count, char** arguments) {
    if (count < 4) return 2;
    const std::string application = arguments[1];
    const int first = std::atoi(arguments[2]);
    const int end = first + std::atoi(arguments[3]);

    const auto scheduler = common::TaskSchedulerWin::create(std::make_unique<common::Logger>("TaskScheduler"),
                                                            std::chrono::milliseconds(10));
    QtCorePlatform platform(scheduler.get(), nullptr, application);
    common::Params params;
    params.addLayer(std::make_unique<common::ComputerParams>(), 0);
    common::LoggingSetup logging(application, params);
    logging.addLoggerProcessSink(platform);

    common::Logger logger("Sender");
    common::metrics::LocalSocketMetricsCollector metrics(logger);
    std::chrono::steady_clock::duration longest{};
    for (int number = first; number < end; ++number) {
        const auto start = std::chrono::steady_clock::now();
        metrics.report({"test-event",
                        {{"number", number},
                         {"large", std::numeric_limits<std::uint64_t>::max()},
                         // Also the name of a member that every event has.
                         {"message", std::string("again")}}});
        longest = std::max(longest, std::chrono::steady_clock::now() - start);
    }
    std::printf("%lld\n", static_cast<long long>(std::chrono::nanoseconds(longest).count() / 1000));
    std::fflush(stdout);
    if (count > 4) Sleep(std::numeric_limits<DWORD>::max());
    common::Logger::shutdown();
}

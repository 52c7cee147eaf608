#pragma once

#include <memory>

#include "common/logging/ILogger.h"

namespace common {

class ILoggerSink;

// A cheap handle on the one logging core of the process: its queue, its sinks and the thread that feeds them
// every 50 ms. Loggers may come and go on any thread, before the core is set up and after it has been shut
// down.
class Logger : public ILogger {
public:
    explicit Logger(std::string name);
    ~Logger() override;

    // Once per process, on its main thread. Starts delivery.
    static void init(const std::string& application, const Level& level);
    static void setLevel(Level level);
    // A replaying sink first receives what was logged before it came (up to 100 records above Trace).
    static void addSink(std::shared_ptr<ILoggerSink> sink, bool replaceSameName, bool replay);
    // Hands every queued record to the sinks.
    static void flush();
    // Delivers what is queued, shuts the sinks down and forgets them.
    static void shutdown();

    Level level() const override;
    void setSessionId(const std::string& sessionId) override;
    void logJson(const std::string& json) override;
    void log(const Level& level, const std::string& facility, const std::string& message,
             metrics::Metric metric) override;
    void logThrottled(const std::chrono::milliseconds& interval, const Level& level,
                      const std::string& facility, const std::string& message,
                      metrics::Metric metric) override;
};

} // namespace common

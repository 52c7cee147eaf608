#pragma once

#include <memory>

#include "common/logging/ILogger.h"

namespace common {

class ILoggerSink;

// The process's log. All loggers share one queue, its sinks, and the thread that delivers records every 50
// ms. A logger may be made on any thread, also before init and after shutdown.
class Logger : public ILogger {
public:
    explicit Logger(std::string name);
    ~Logger() override;

    // Starts the delivery. Call it once, on the main thread.
    static void init(const std::string& application, const Level& level);
    static void setLevel(Level level);
    // With `replay`, the sink first gets up to 100 earlier records above Trace.
    static void addSink(std::shared_ptr<ILoggerSink> sink, bool replaceSameName, bool replay);
    // Delivers all queued records.
    static void flush();
    // Delivers all queued records and removes the sinks.
    static void shutdown();

    Level level() const override;
    void setSessionId(const std::string& sessionId) override;
    void log(const Level& level, const std::string& facility, const std::string& message,
             metrics::Metric metric) override;
    void logThrottled(const std::chrono::milliseconds& interval, const Level& level,
                      const std::string& facility, const std::string& message,
                      metrics::Metric metric) override;
};

} // namespace common

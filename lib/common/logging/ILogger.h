#pragma once

#include <chrono>
#include <cstdarg>
#include <string>

#include "common/logging/Metric.h"

namespace common {

// Writes the log lines of one component. A call waits for no file and no socket. The sinks decide by the
// level what they take.
//
// The compiler checks the printf-style functions. Convert wide text by text::toUtf8 for %s. Text from outside
// must be an argument, and never the format.
class ILogger {
public:
    enum class Level : std::uint32_t { Trace, Debug, Info, Warning, Error, Fatal, None };

    explicit ILogger(std::string name);
    virtual ~ILogger() = default;
    ILogger(const ILogger&) = delete;
    ILogger& operator=(const ILogger&) = delete;

    virtual Level level() const = 0;
    virtual void setSubName(const std::string& subName);
    virtual void setSessionId(const std::string& sessionId) = 0;
    virtual void log(const Level& level, const std::string& facility, const std::string& message,
                     metrics::Metric metric) = 0;
    // Drops a message that repeats within the interval.
    virtual void logThrottled(const std::chrono::milliseconds& interval, const Level& level,
                              const std::string& facility, const std::string& message,
                              metrics::Metric metric) = 0;

    // The name, with the sub-name after a colon. Records show it as their facility.
    std::string fullName() const;

    void trace(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void debug(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void info(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void warning(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void error(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void fatal(const char* format, ...) __attribute__((format(printf, 2, 3)));

    void info(const std::string& message);
    void error(const std::string& message);

private:
    const std::string _name;
    std::string _subName;
};

// "Trace" to "None"; "Unknown" for any other value.
const char* toString(ILogger::Level level);

// Longer texts are cut after 16,383 characters.
std::string formatString(const char* format, std::va_list arguments) __attribute__((format(printf, 1, 0)));

void logErrorRateLimited(ILogger& logger, std::chrono::milliseconds interval, const char* format, ...)
    __attribute__((format(printf, 3, 4)));
void logWarningRateLimited(ILogger& logger, std::chrono::milliseconds interval, const char* format, ...)
    __attribute__((format(printf, 3, 4)));

} // namespace common

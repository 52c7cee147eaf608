#pragma once

#include <chrono>
#include <cstdarg>
#include <string>

#include "common/logging/Metric.h"

namespace common {

// One component's voice in the log. A call never waits for a file or a socket, and never looks at the level:
// the sinks decide what they take.
//
// The printf-style functions are checked at compile time. Wide text goes through text::toUtf8 and %s; text
// that comes from outside is an argument or a ready message, never the format.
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
    // Takes over a record that another process has already serialised.
    virtual void logJson(const std::string& json);
    virtual void log(const Level& level, const std::string& facility, const std::string& message,
                     metrics::Metric metric) = 0;
    // Drops repeats of the same message that come before the interval has passed.
    virtual void logThrottled(const std::chrono::milliseconds& interval, const Level& level,
                              const std::string& facility, const std::string& message,
                              metrics::Metric metric) = 0;

    // The name, and the sub-name after a colon: the facility of this logger's records.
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

// At most 16,383 characters; what is longer is cut.
std::string formatString(const char* format, std::va_list arguments) __attribute__((format(printf, 1, 0)));

void logErrorRateLimited(ILogger& logger, std::chrono::milliseconds interval, const char* format, ...)
    __attribute__((format(printf, 3, 4)));
void logWarningRateLimited(ILogger& logger, std::chrono::milliseconds interval, const char* format, ...)
    __attribute__((format(printf, 3, 4)));

} // namespace common

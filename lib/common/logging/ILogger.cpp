#include "common/logging/ILogger.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <utility>

namespace common {
namespace {

void logFormatted(ILogger& logger, ILogger::Level level, const char* format, std::va_list arguments) {
    logger.log(level, logger.fullName(), formatString(format, arguments), {});
}

} // namespace

ILogger::ILogger(std::string name) : _name(std::move(name)) {}

void ILogger::setSubName(const std::string& subName) {
    _subName = subName;
}

std::string ILogger::fullName() const {
    return _subName.empty() ? _name : _name + ':' + _subName;
}

void ILogger::trace(const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    logFormatted(*this, Level::Trace, format, arguments);
    va_end(arguments);
}

void ILogger::debug(const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    logFormatted(*this, Level::Debug, format, arguments);
    va_end(arguments);
}

void ILogger::info(const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    logFormatted(*this, Level::Info, format, arguments);
    va_end(arguments);
}

void ILogger::warning(const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    logFormatted(*this, Level::Warning, format, arguments);
    va_end(arguments);
}

void ILogger::error(const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    logFormatted(*this, Level::Error, format, arguments);
    va_end(arguments);
}

void ILogger::fatal(const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    logFormatted(*this, Level::Fatal, format, arguments);
    va_end(arguments);
}

void ILogger::info(const std::string& message) {
    log(Level::Info, fullName(), message, {});
}

void ILogger::error(const std::string& message) {
    log(Level::Error, fullName(), message, {});
}

const char* toString(ILogger::Level level) {
    static constexpr std::array names{"Trace", "Debug", "Info", "Warning", "Error", "Fatal", "None"};
    const auto index = static_cast<std::size_t>(level);
    return index < names.size() ? names[index] : "Unknown";
}

std::string formatString(const char* format, std::va_list arguments) {
    char text[16384];
    const int length = std::vsnprintf(text, sizeof(text), format, arguments);
    // The log still shows which message can't be formatted.
    if (length < 0) return format;
    return {text, std::min<std::size_t>(static_cast<std::size_t>(length), sizeof(text) - 1)};
}

void logErrorRateLimited(ILogger& logger, std::chrono::milliseconds interval, const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    logger.logThrottled(interval, ILogger::Level::Error, logger.fullName(), formatString(format, arguments),
                        {});
    va_end(arguments);
}

void logWarningRateLimited(ILogger& logger, std::chrono::milliseconds interval, const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    logger.logThrottled(interval, ILogger::Level::Warning, logger.fullName(), formatString(format, arguments),
                        {});
    va_end(arguments);
}

} // namespace common

#include "screen/runtime/Log.h"

#include "common/logging/Logger.h"

namespace {

common::ILogger::Level levelOf(QDMLogLevel level) {
    using Level = common::ILogger::Level;
    switch (level) {
        case QDMLogLevel::Critical:
            return Level::Fatal;
        case QDMLogLevel::Error:
            return Level::Error;
        case QDMLogLevel::Warning:
            return Level::Warning;
        case QDMLogLevel::Info:
            return Level::Info;
        case QDMLogLevel::Debug:
            return Level::Debug;
        default:
            return Level::Trace;
    }
}

} // namespace

void QDMLog(QDMLogLevel level, const char* tag, const char* facility, const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    QDMLogV(level, tag, facility, format, arguments);
    va_end(arguments);
}

void QDMLogV(QDMLogLevel level, const char* tag, const char* facility, const char* format,
             std::va_list arguments) {
    const auto text = common::formatString(format, arguments);
    common::Logger logger("ScreenServer");
    logger.log(levelOf(level), logger.fullName(), std::string(tag) + ' ' + facility + ": " + text, {});
}

#include "screen/runtime/LogWriter.h"

#include <string>

namespace rc {
namespace {

using Level = common::ILogger::Level;

QDMLogLevel toThreshold(Level level) {
    switch (level) {
        case Level::Trace:
            return QDMLogLevel::Trace;
        case Level::Debug:
            return QDMLogLevel::Debug;
        case Level::Info:
            return QDMLogLevel::Info;
        case Level::Warning:
            return QDMLogLevel::Warning;
        case Level::Fatal:
            return QDMLogLevel::Critical;
        default:
            return QDMLogLevel::Error;
    }
}

Level toLevel(QDMLogLevel level) {
    switch (level) {
        case QDMLogLevel::Trace:
            return Level::Trace;
        case QDMLogLevel::Debug:
            return Level::Debug;
        case QDMLogLevel::Info:
            return Level::Info;
        case QDMLogLevel::Warning:
            return Level::Warning;
        case QDMLogLevel::Critical:
            return Level::Fatal;
        default:
            return Level::Error;
    }
}

} // namespace

bool LogWriter::Write(const CQDMLogRecord& record) {
    auto text = record.narrow;
    QDMReplace(text, "\r\n", "");
    _logger.log(toLevel(record.level), _logger.fullName(), std::string(text.GetView()), {});
    return true;
}

bool initLogWrapper(Level level) {
    auto logger = QDMGetLogger();
    if (!logger) QDMSetLogger(logger = std::make_shared<CQDMLogger>(toThreshold(level)));
    return logger->AddWriter(std::make_unique<LogWriter>());
}

void setLogWrapperLevel(Level level) {
    if (const auto logger = QDMGetLogger()) logger->SetThreshold(toThreshold(level));
}

} // namespace rc

#include "screen/runtime/LogWriter.h"

#include <string>
#include <utility>

namespace rc {
namespace {

using Level = common::ILogger::Level;

constexpr std::pair<Level, QDMLogLevel> levels[] = {
    {Level::Trace, QDMLogLevel::Trace},    {Level::Debug, QDMLogLevel::Debug},
    {Level::Info, QDMLogLevel::Info},      {Level::Warning, QDMLogLevel::Warning},
    {Level::Fatal, QDMLogLevel::Critical},
};

// Other levels count as errors.
QDMLogLevel toThreshold(Level level) {
    for (const auto& [own, librarys] : levels) {
        if (own == level) return librarys;
    }
    return QDMLogLevel::Error;
}
Level toLevel(QDMLogLevel level) {
    for (const auto& [own, librarys] : levels) {
        if (librarys == level) return own;
    }
    return Level::Error;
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

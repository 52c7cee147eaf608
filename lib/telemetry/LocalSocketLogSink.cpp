#include "telemetry/LocalSocketLogSink.h"

#include "common/logging/LogEvent.h"

namespace common {

LocalSocketLogSink::LocalSocketLogSink(std::shared_ptr<LocalSocketMessageEngine> engine,
                                       std::string defaultSessionId)
    : ILoggerSink("LocalSocketSink"),
      _engine(std::move(engine)),
      _defaultSessionId(std::move(defaultSessionId)) {
    level = ILogger::Level::Debug;
    takesLines = false;
}

void LocalSocketLogSink::write(const LogRecord& record, int) {
    if (record.metric.tag.empty()) return;
    const LogEvent event(record, sessionId.empty() ? _defaultSessionId : sessionId);
    if (const auto json = event.toJsonText()) _engine->send(*json);
}

void LocalSocketLogSink::shutdown() {
    _engine->flush();
}

} // namespace common

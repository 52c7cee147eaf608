#pragma once

#include <memory>
#include <string>

#include "common/logging/ILoggerSink.h"
#include "telemetry/LocalSocketMessageEngine.h"

namespace common {

// Sends the telemetry events of this process to the logger process. These are the log records with a metric.
class LocalSocketLogSink final : public ILoggerSink {
public:
    // Events carry this session id until the logger has one.
    LocalSocketLogSink(std::shared_ptr<LocalSocketMessageEngine> engine, std::string defaultSessionId);

    void write(const LogRecord& record, int facilityWidth) override;
    void shutdown() override;

private:
    const std::shared_ptr<LocalSocketMessageEngine> _engine;
    const std::string _defaultSessionId;
};

} // namespace common

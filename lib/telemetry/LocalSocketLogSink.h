#pragma once

#include <memory>
#include <string>

#include "common/logging/ILoggerSink.h"
#include "telemetry/LocalSocketMessageEngine.h"

namespace common {

// Hands telemetry events to the logger process: the records that carry a metric, whatever the process logs
// otherwise.
class LocalSocketLogSink final : public ILoggerSink {
public:
    // The session id stands in events for as long as the logger has none.
    LocalSocketLogSink(std::shared_ptr<LocalSocketMessageEngine> engine, std::string defaultSessionId);

    void write(const LogRecord& record, int facilityWidth) override;
    void onAdded() override {}
    void shutdown() override;

private:
    const std::shared_ptr<LocalSocketMessageEngine> _engine;
    const std::string _defaultSessionId;
};

} // namespace common

#pragma once

#include "common/logging/ILoggerSink.h"

namespace testport {

// Tells the component test the tag of each telemetry event of the process.
class Checkpoints final : public common::ILoggerSink {
public:
    Checkpoints() : ILoggerSink("component test") { takesLines = false; }

    void write(const common::LogRecord& record, int facilityWidth) override;
};

} // namespace testport

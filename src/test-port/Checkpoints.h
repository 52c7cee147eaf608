#pragma once

#include "common/logging/ILoggerSink.h"

namespace testport {

// Says each event of a process's telemetry to the component test, by its tag.
class Checkpoints final : public common::ILoggerSink {
public:
    Checkpoints() : ILoggerSink("component test") { takesLines = false; }

    void write(const common::LogRecord& record, int facilityWidth) override;
    void onAdded() override {}
};

} // namespace testport

#pragma once

#include "common/logging/Logger.h"
#include "screen/runtime/Logger.h"

namespace rc {

// Writes the screen library's log lines into the program's log, under the name "ScreenServer".
class LogWriter final : public CQDMLogWriter {
public:
    // CQDMLogWriter
    bool Write(const CQDMLogRecord& record) override;
    unsigned GetTextForms() const override { return NarrowText; }

private:
    common::Logger _logger{"ScreenServer"};
};

// Call this once in a process: each further writer would repeat every line. Returns false when there are too
// many writers.
bool initLogWrapper(common::ILogger::Level level);
// Call this when the program's log level changes.
void setLogWrapperLevel(common::ILogger::Level level);

} // namespace rc

#pragma once

#include "common/logging/Logger.h"
#include "screen/runtime/Logger.h"

namespace rc {

// Brings the screen library's lines into the program's log, as those of "ScreenServer".
class LogWriter final : public CQDMLogWriter {
public:
    // CQDMLogWriter
    bool Write(const CQDMLogRecord& record) override;
    unsigned GetTextForms() const override { return NarrowText; }

private:
    common::Logger _logger{"ScreenServer"};
};

// Once for a process: each further writer brings every line once more. False when there are too many.
bool initLogWrapper(common::ILogger::Level level);
// The program's level has changed.
void setLogWrapperLevel(common::ILogger::Level level);

} // namespace rc

#pragma once

#include <filesystem>
#include <string>

#include "common/logging/ILoggerSink.h"

namespace package {

// What an update has done, in the form in which the agent's logger process delivers it. It is written in one
// piece at the end: for a log that is not finished, the agent that is to stop would wait.
class UpdaterLog final : public common::ILoggerSink {
public:
    UpdaterLog() : ILoggerSink("updater") {}

    // Into that folder.
    void write(const std::filesystem::path& folder) const;

    // ILoggerSink
    void write(const common::LogRecord& record, int facilityWidth) override;
    void onAdded() override {}

private:
    std::string _lines;
};

} // namespace package

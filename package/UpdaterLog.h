#pragma once

#include <filesystem>
#include <string>

#include "common/logging/ILoggerSink.h"

namespace package {

// The log of an update, as a file that the agent's logger process sends to the servers. It is written at the
// end of the update: an agent does not stop while there is an unfinished log.
class UpdaterLog final : public common::ILoggerSink {
public:
    UpdaterLog() : ILoggerSink("updater") {}

    void write(const std::filesystem::path& folder) const;

    // ILoggerSink
    void write(const common::LogRecord& record, int facilityWidth) override;

private:
    std::string _lines;
};

} // namespace package

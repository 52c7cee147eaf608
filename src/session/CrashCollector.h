#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "common/params/IParams.h"

namespace solvane::service {

// Tells the servers how often the client's processes have crashed during a session. The crash handler stores
// a report for each crash. An agent may have reports from before the session, which don't count.
class CrashCollector {
public:
    // The parameters must outlive the object.
    explicit CrashCollector(common::IParams& params);

    // The parameter "CrashCount" keeps the number of old reports over a restart.
    void loadCrashCount();
    void storeCrashCount();

    void sendCrashCount();

private:
    struct CrashRecord {
        std::string process;
        std::filesystem::path reports;
        // The baseline, and after an update the number of new reports.
        std::int64_t count = 0;
    };

    void updateCounts();

    common::IParams& _params;
    common::Logger _logger{"CrashCollector"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};
    std::vector<CrashRecord> _records;
};

} // namespace solvane::service

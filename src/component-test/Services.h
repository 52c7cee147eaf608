#pragma once

#include <filesystem>
#include <string>

#include "system/Services.h"

// The Windows service of the agent, under the names that the tests use.
namespace componenttest::common {

using namespace ::common;

namespace serviceutils {

using namespace ::common::serviceutils;

enum class StartServiceStatus { Started, ServiceDisabled, Failed };

inline StartServiceStatus startService(const wchar_t* name) {
    switch (::common::serviceutils::startService(name)) {
        case StartResult::Started:
            return StartServiceStatus::Started;
        case StartResult::Disabled:
            return StartServiceStatus::ServiceDisabled;
        default:
            return StartServiceStatus::Failed;
    }
}
inline bool stopService(helper::ApplicationType, const wchar_t* name, const std::filesystem::path& folder) {
    return StopService(name, folder);
}

} // namespace serviceutils
} // namespace componenttest::common

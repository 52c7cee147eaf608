#pragma once

#include <cstdint>
#include <filesystem>
#include <string>

#include "common/logging/Logger.h"

namespace solvane::unattended {

// Sends messages to one of the agent's modules: a text file for each, named in the order of sending. The
// module removes them. There is no way back.
class FileBasedIpc {
public:
    // Makes the folder if it is missing.
    explicit FileBasedIpc(std::filesystem::path folder);

    void send(const std::string& message);

private:
    std::filesystem::path nextFile();

    const std::filesystem::path _folder;
    common::Logger _logger{"ExternalFeatureModuleFileBasedIpc"};
    // In milliseconds since 1970. It runs ahead of the clock when there are several messages in a
    // millisecond.
    std::int64_t _lastName = 0;
};

} // namespace solvane::unattended

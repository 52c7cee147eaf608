#pragma once

#include <cstdint>
#include <filesystem>
#include <string>

#include "common/logging/Logger.h"

namespace solvane::unattended {

// The way from the agent to one of its modules: a text file for each message, whose names count in the order
// of sending. The module finds only whole ones, and removes them.
class FileBasedIpc {
public:
    // The folder is made when it is missing.
    explicit FileBasedIpc(std::filesystem::path folder);

    void send(const std::string& message);

private:
    std::filesystem::path nextFile();

    const std::filesystem::path _folder;
    common::Logger _logger{"ExternalFeatureModuleFileBasedIpc"};
    // In milliseconds since 1970, or later when there were more messages than milliseconds.
    std::int64_t _lastName = 0;
};

} // namespace solvane::unattended

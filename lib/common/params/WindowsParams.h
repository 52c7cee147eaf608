#pragma once

#include <filesystem>
#include <string>

#include "common/params/MemoryParams.h"

namespace common {

// The parameters that the client's windows get. A user can read the memory of their windows, so secrets are
// not among these: neither the session's id, which opens the chat of other users, nor the agent's token, which
// lets a program speak to the servers as the agent.
class WindowsParams final : public MemoryParams {
public:
    // Reads the file that write() has made for the windows of this user. Windows that a user starts by hand
    // read the main file.
    WindowsParams(const std::filesystem::path& folder, const std::string& mainFile);

    static bool write(const std::filesystem::path& folder, const std::string& mainFile);
};

} // namespace common

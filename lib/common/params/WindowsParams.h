#pragma once

#include <filesystem>
#include <string>

#include "common/params/MemoryParams.h"

namespace common {

// All that the client's windows know of their installation. They run as whoever is signed in by now, who can
// look into them: with the session's number, the next user would get the former one's chat, and with an
// agent's token be the agent to the servers.
class WindowsParams final : public MemoryParams {
public:
    // What whoever has started the windows has written for them, in the service's folder for their user. Who
    // starts them by hand has their main file read.
    WindowsParams(const std::filesystem::path& folder, const std::string& mainFile);

    static bool write(const std::filesystem::path& folder, const std::string& mainFile);
};

} // namespace common

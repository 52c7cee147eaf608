#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>

#include "common/logging/ILogger.h"
#include "common/params/IParams.h"
#include "common/tasks/ITaskQueue.h"

namespace solvane::unattended {

// The token with which the modules sign in to the servers. They read it from a file. The agent asks for a new
// one an hour or more before it expires.
class ModuleToken {
public:
    // `request` asks the servers for a new token. The other arguments must outlive the object.
    ModuleToken(common::IParams& params, common::ITaskQueue& queue, common::ILogger& logger,
                std::function<void()> request);

    const std::filesystem::path& file() const { return _file; }

    // Whether the stored token is still valid. If not, asks for a new one.
    bool resume();
    // Stores a new token. False when it is none.
    bool take(const std::string& token);

private:
    std::int64_t expiry() const;
    void request();
    bool queueTokenRefresh(std::int64_t hours);

    common::IParams& _params;
    common::ITaskQueue& _queue;
    common::ILogger& _logger;
    const std::function<void()> _request;
    const std::filesystem::path _file;
    bool _isRefreshPending = false;
};

} // namespace solvane::unattended

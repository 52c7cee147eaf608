#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>

#include "common/logging/ILogger.h"
#include "common/params/IParams.h"
#include "common/tasks/ITaskQueue.h"

namespace solvane::unattended {

// The credential that the modules share. They read it from a file, and it is renewed an hour or more before
// it runs out.
class ModuleToken {
public:
    // All outlive the object. `request` asks the servers for a new one.
    ModuleToken(common::IParams& params, common::ITaskQueue& queue, common::ILogger& logger,
                std::function<void()> request);

    const std::filesystem::path& file() const { return _file; }

    // Whether the one from before is still good. Without one, it is asked for.
    bool resume();
    // False when the modules can't do anything with it.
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

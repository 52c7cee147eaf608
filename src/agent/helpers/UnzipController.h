#pragma once

#include <atomic>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>

#include "common/ZipArchive.h"
#include "common/logging/Logger.h"
#include "session/Worker.h"

namespace solvane::unattended {

// Unpacks the packages of the agent's helpers in a worker.
//
// Lives on the main thread. Its destructor drops all callbacks, and removes what is not fully unpacked.
class UnzipController {
public:
    // Called on the main thread.
    using Completion = std::function<void(bool isUnpacked)>;

    explicit UnzipController(std::unique_ptr<common::ITaskQueue> queue) : _worker(std::move(queue)) {}
    ~UnzipController() { _isOver = true; }

    // Makes or replaces `folder` if the package is whole and the agent's signer has signed it, or has signed
    // all in it that can run or be loaded. Otherwise nothing changes. Either way the package is removed, with
    // the folder where it lies. One call at a time for folders with the same parent.
    void unzip(const std::filesystem::path& package, const std::filesystem::path& folder,
               const std::string& program, Completion completion);

private:
    bool install(const std::filesystem::path& package, const std::filesystem::path& folder,
                 const std::string& program);
    bool extract(const std::filesystem::path& package, const std::filesystem::path& folder,
                 const std::string& program);
    void extract(common::ZipArchive& archive, const std::filesystem::path& folder);
    bool place(const std::filesystem::path& unpacked, const std::filesystem::path& folder);

    common::Logger _logger{"UnzipController"};
    std::atomic<bool> _isOver = false;
    service::Worker _worker;
};

} // namespace solvane::unattended

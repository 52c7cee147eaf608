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

// Unpacks the helpers' packages beside the main thread, where it lives. Nobody hears of what is still under
// way when it goes, and nothing of that stays.
class UnzipController {
public:
    // Called on the main thread.
    using Completion = std::function<void(bool isUnpacked)>;

    explicit UnzipController(std::unique_ptr<common::ITaskQueue> queue) : _worker(std::move(queue)) {}
    ~UnzipController() { _isOver = true; }

    // The folder appears, or is replaced, when all of the package is there, and our signer has signed it, or
    // its program and all else in it that can run or be loaded, and the program is not older than one beside
    // the folder; otherwise all stays as it is. Either way the package goes, with the folder that it was
    // fetched into. Only one at a time can be made in the same place.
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

#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <utility>

namespace solvane::service {

// Tells the next process when something has been, by its own time. It is empty, and so has room on a full
// disk, too.
class SignFile {
public:
    explicit SignFile(std::filesystem::path path) : _path(std::move(path)) {}

    // As GetTickCount64 was then. 0 where there is no file, or it is from before the computer's start.
    std::uint64_t tick() const;
    // Also of one that the computer has been started since.
    bool isYoungerThan(std::chrono::milliseconds age) const { return this->age() < age; }
    void set() const;
    void remove() const;

private:
    std::chrono::milliseconds age() const;

    const std::filesystem::path _path;
};

// When an agent had last ended whose technician somebody had refused. It may have been removed for that.
SignFile lastRefusal();

} // namespace solvane::service

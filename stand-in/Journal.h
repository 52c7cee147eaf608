#pragma once

#include <filesystem>
#include <string>
#include <vector>

// Lines in a file, each of which is there as a whole or not at all, however the service ends.
class Journal {
public:
    // Without a file it keeps nothing.
    Journal() = default;
    explicit Journal(std::filesystem::path file);

    std::vector<std::string> lines() const;
    // Throws when the line can't be kept.
    void add(const std::string& line) const;

private:
    std::filesystem::path _file;
};

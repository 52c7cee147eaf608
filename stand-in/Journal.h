#pragma once

#include <filesystem>
#include <string>
#include <vector>

// Writes lines to a file. After a crash, each line is complete or missing.
class Journal {
public:
    // Without a file, nothing is stored.
    Journal() = default;
    explicit Journal(std::filesystem::path file);

    std::vector<std::string> lines() const;
    // Throws when the line can't be written.
    void add(const std::string& line) const;

private:
    std::filesystem::path _file;
};

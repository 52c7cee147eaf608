#pragma once

#include <atomic>
#include <chrono>
#include <filesystem>
#include <string>
#include <thread>
#include <vector>

// Looks for a secret in places where it must not be: as plain text in UTF-8, UTF-16 or wide characters, and
// in Base64.
class SecretSearch {
public:
    // Also checks the command lines of all processes in these intervals.
    explicit SecretSearch(const std::string& secret,
                          std::chrono::milliseconds period = std::chrono::milliseconds(5));
    ~SecretSearch();
    SecretSearch(const SecretSearch&) = delete;
    SecretSearch& operator=(const SecretSearch&) = delete;

    const std::string& secret() const { return _forms.front(); }
    bool isIn(const std::string& text) const;
    // The files below a folder that contain the secret. `searched` gets the number of all files.
    std::vector<std::filesystem::path> filesWith(const std::filesystem::path& folder, int& searched) const;
    // Finds the secret in the writable memory of a process. Returns each place with its surroundings, one in
    // a line.
    std::string inMemoryOf(unsigned process) const;
    // The first command line that contained the secret, or an empty text.
    std::string commandLine() const;

private:
    void watchCommandLines();

    const std::chrono::milliseconds _period;
    std::vector<std::string> _forms;
    std::atomic<bool> _isOver = false;
    std::string _commandLine;
    std::atomic<bool> _isFound = false;
    std::thread _watcher;
};

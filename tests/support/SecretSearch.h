#pragma once

#include <atomic>
#include <chrono>
#include <filesystem>
#include <string>
#include <thread>
#include <vector>

// Looks for a secret where it must not be: in clear text, as UTF-8, UTF-16 or wide characters, and in Base64.
class SecretSearch {
public:
    // From now on in the command lines of all processes, too, so often.
    explicit SecretSearch(const std::string& secret,
                          std::chrono::milliseconds period = std::chrono::milliseconds(5));
    ~SecretSearch();
    SecretSearch(const SecretSearch&) = delete;
    SecretSearch& operator=(const SecretSearch&) = delete;

    const std::string& secret() const { return _forms.front(); }
    bool isIn(const std::string& text) const;
    // The files below a folder that have it, and how many have been looked at.
    std::vector<std::filesystem::path> filesWith(const std::filesystem::path& folder, int& searched) const;
    // Where it stands in what a process may write to, a line each, with its neighbours.
    std::string inMemoryOf(unsigned process) const;
    // Empty as long as none had it.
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

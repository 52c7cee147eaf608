#pragma once

#include <cstdio>
#include <filesystem>
#include <memory>
#include <string>

// Notes the events of mouse and keyboard that programs play on the machine's screen. It does not note the
// customer's own events.
class InputWitness {
public:
    explicit InputWitness(const std::filesystem::path& folder);
    InputWitness(const InputWitness&) = delete;
    InputWitness& operator=(const InputWitness&) = delete;

    // Returns the events since the last call. Waits until the text is as long as `expected`, but not longer
    // than some seconds. "+38 " is a pressed key and "-38 " a released one, with the numbers of the X server.
    // "+b1 " is a button, and "m " a move.
    std::string next(const std::string& expected);

private:
    const std::filesystem::path _file;
    const std::unique_ptr<std::FILE, decltype(&pclose)> _program;
    std::size_t _told = 0;
};

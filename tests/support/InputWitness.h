#pragma once

#include <cstdio>
#include <filesystem>
#include <memory>
#include <string>

// Another program on the machine's screen, which sees what programs play there with mouse and keyboard, and
// nothing of what the customer does.
class InputWitness {
public:
    explicit InputWitness(const std::filesystem::path& folder);
    InputWitness(const InputWitness&) = delete;
    InputWitness& operator=(const InputWitness&) = delete;

    // What has come since the last call, once it is as long as `expected`, or when that takes too long: "+38
    // " for a key that goes down, "-38 " for its release, with the X server's numbers; "+b1 " for a button;
    // "m " for a move.
    std::string next(const std::string& expected);

private:
    const std::filesystem::path _file;
    const std::unique_ptr<std::FILE, decltype(&pclose)> _program;
    std::size_t _told = 0;
};

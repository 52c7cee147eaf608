#pragma once

#include <filesystem>
#include <string>

// A simulated machine of its own for a test, in a fresh folder that goes with it.
class TestMachine {
public:
    TestMachine();
    ~TestMachine();
    TestMachine(const TestMachine&) = delete;
    TestMachine& operator=(const TestMachine&) = delete;

    const std::filesystem::path& folder() const { return _folder; }

private:
    std::filesystem::path _folder;
};

#pragma once

#include <filesystem>
#include <string>

// A new simulated machine. Its folder is deleted with this object.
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

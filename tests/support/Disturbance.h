#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <random>
#include <string>

// For tests in which things happen at random, and come again with the same seed.

// A number from the environment.
inline unsigned given(const char* variable, unsigned otherwise) {
    const char* const value = std::getenv(variable);
    return value ? static_cast<unsigned>(std::atoi(value)) : otherwise;
}

// As TEST_SEED says; what it is is printed.
inline std::mt19937 makeRandom() {
    const auto seed = given("TEST_SEED", std::random_device()());
    std::cout << "TEST_SEED=" << seed << std::endl;
    return std::mt19937(seed);
}

// While it lives, each Installation gets a disk of its own, as CLIENT_DISK_MB says; that takes the rights of
// root.
struct OwnDisk {
    // Programs with sanitizers are three times as large.
#ifdef __SANITIZE_ADDRESS__
    OwnDisk() { setenv("CLIENT_DISK_MB", "3000", 1); }
#else
    OwnDisk() { setenv("CLIENT_DISK_MB", "1000", 1); }
#endif
    ~OwnDisk() { unsetenv("CLIENT_DISK_MB"); }
};

// The disk that the folder is on has no more room than this, until the file "filling" is removed there. That
// happens with the object at the latest.
class FullDisk {
public:
    explicit FullDisk(const std::filesystem::path& folder, std::size_t room = 0) : _file(folder / "filling") {
        std::ofstream file(_file, std::ios::binary);
        for (const std::size_t size : {1'000'000, 1000, 1}) {
            const std::string piece(size, 'x');
            while (file.write(piece.data(), static_cast<std::streamsize>(size)).flush()) {
            }
            file.clear();
        }
        file.close();
        if (room > 0) std::filesystem::resize_file(_file, std::filesystem::file_size(_file) - room);
    }
    ~FullDisk() { std::filesystem::remove(_file); }
    FullDisk(const FullDisk&) = delete;
    FullDisk& operator=(const FullDisk&) = delete;

private:
    const std::filesystem::path _file;
};

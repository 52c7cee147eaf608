#pragma once

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <functional>
#include <memory>
#include <string>

namespace common {

// Takes a ZIP archive apart, from its first entry to its last. It may have suffered on its way, and whoever
// made it may mean harm, so every operation throws a std::runtime_error that says what is wrong.
class ZipArchive {
public:
    // Asked after each piece of a file; false gives up.
    using GoesOn = std::function<bool()>;

    explicit ZipArchive(const std::filesystem::path& path);
    // One that ends after so many bytes of a file: what follows there is no part of it. The path is for the
    // messages.
    ZipArchive(std::ifstream file, std::uint64_t size, const std::filesystem::path& path);

    // Goes to the next entry, at first to the first. False when there is none.
    bool next();
    // A relative path that stays below where it begins. That of a folder ends with "/".
    const std::string& name() const { return _name; }
    bool isFolder() const { return _name.back() == '/'; }
    // What unpack() writes at most.
    std::uint64_t size() const { return _size; }
    // Returns when the whole file is there, and as it was packed.
    void unpack(const std::filesystem::path& file, const GoesOn& goesOn = {});

private:
    struct Source {
        std::ifstream file;
        std::uint64_t size;
    };
    struct Access;

    // Outlives the archive, which closes it.
    const std::unique_ptr<Source> _source;
    const std::unique_ptr<void, int (*)(void*)> _archive;
    std::uint64_t _left = 0;
    bool _hasBegun = false;
    std::string _name;
    std::uint64_t _size = 0;
};

} // namespace common

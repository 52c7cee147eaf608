#pragma once

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <functional>
#include <memory>
#include <string>

namespace common {

// Unpacks a ZIP archive, from its first entry to its last. The archive may be damaged or made to do harm.
// Every function throws a std::runtime_error that says what is wrong.
class ZipArchive {
public:
    // Called after each piece of a file. False ends the unpacking.
    using GoesOn = std::function<bool()>;

    explicit ZipArchive(const std::filesystem::path& path);
    // Opens an archive that ends after this number of bytes of the file. The path is for the messages.
    ZipArchive(std::ifstream file, std::uint64_t size, const std::filesystem::path& path);

    // Goes to the next entry, at first to the first one. Returns false at the end.
    bool next();
    // The entry's relative path. It never leads out of the folder. A folder's path ends with "/".
    const std::string& name() const { return _name; }
    bool isFolder() const { return _name.back() == '/'; }
    // The most that unpack() writes.
    std::uint64_t size() const { return _size; }
    // Writes the entry into a file. Returns when the file is complete, and its checksum is right.
    void unpack(const std::filesystem::path& file, const GoesOn& goesOn = {});

private:
    struct Source {
        std::ifstream file;
        std::uint64_t size;
    };
    struct Access;

    // The archive uses this until its end.
    const std::unique_ptr<Source> _source;
    const std::unique_ptr<void, int (*)(void*)> _archive;
    std::uint64_t _left = 0;
    bool _hasBegun = false;
    std::string _name;
    std::uint64_t _size = 0;
};

} // namespace common

#pragma once

#include <filesystem>

// Files that somebody has chosen, opened for him by a process that may do more than he may. On the way there,
// only links count that this user or the system has made: anybody can have put others there, to lead us where
// only we may go.
namespace platform {

// For reading, as the C library takes it. -1 when it is no file, or can't be read.
int openChosenFile(const std::filesystem::path& path);

// A file that is there when it is whole. Until then it has no name: it goes with this object, and with the
// process, however that ends.
class NewFile {
public:
    explicit NewFile(const std::filesystem::path& path);
    ~NewFile();
    NewFile(const NewFile&) = delete;
    NewFile& operator=(const NewFile&) = delete;

    // For writing, as the C library takes it; the caller closes it. -1 where no file can be, or another may
    // not be replaced.
    int open();
    // What has been written there comes to the place, and what was there goes.
    bool takePlace(int file);

private:
    std::filesystem::path freeName() const;
    // Of processes that were killed.
    void removeLeftOvers() const;

    // The folder stays the same one, whatever others do to the way there.
    int _folder = -1;
    std::filesystem::path _place;
    // Where a file can't be without one.
    std::filesystem::path _firstName;
};

} // namespace platform

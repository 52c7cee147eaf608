#pragma once

#include <sys/stat.h>

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>

// Files that somebody has chosen, opened for him by a process that may do more than he may. On the way there,
// only links count that this user or the system has made: anybody can have put others there, to lead us where
// only we may go.
namespace platform {

// For reading, as the C library takes it. -1 when it is no file, or can't be read. `isAllowed` hears where it
// really lies, whatever others have done to the way there.
int openChosenFile(const std::filesystem::path& path,
                   const std::function<bool(const std::filesystem::path& place)>& isAllowed = {});

// A file that is there when it is whole. Until then it has no name: it goes with this object, and with the
// process, however that ends. It replaces no other, but for one that was there when it was opened, if it may.
class NewFile {
public:
    explicit NewFile(const std::filesystem::path& path, bool mayReplace = false);
    ~NewFile();
    NewFile(const NewFile&) = delete;
    NewFile& operator=(const NewFile&) = delete;

    // For writing, as the C library takes it; the caller closes it. -1 where no file can be, or none of that
    // size; the C library's error says why.
    int open(std::int64_t size = 0);
    // What has been written there comes to the place, or beside what is there by then.
    bool takePlace(int file);
    // As it is called now.
    std::string name() const { return _place.filename().string(); }

private:
    std::filesystem::path freeName() const;
    bool give(int file, const std::filesystem::path& name) const;
    bool replace(int file);
    // Of processes that were killed.
    void removeLeftOvers() const;

    // The folder stays the same one, whatever others do to the way there.
    int _folder = -1;
    std::filesystem::path _place;
    // Where a file can't be without one.
    std::filesystem::path _firstName;
    const bool _mayReplace;
    // What was there.
    std::optional<struct stat> _former;
};

} // namespace platform

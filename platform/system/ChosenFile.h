#pragma once

#include <sys/stat.h>

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>

// Opens files that a user or the technician has chosen, from a process that has more rights. On the way to
// the file, only links of this user or of the system are followed: other users could place links to files
// that only this process may open.
namespace platform {

// Opens a file for reading and returns its descriptor. Returns -1 when it is no file or can't be read.
// `isAllowed` gets the real path of the opened file.
int openChosenFile(const std::filesystem::path& path,
                   const std::function<bool(const std::filesystem::path& place)>& isAllowed = {});

// A new file that appears only when it is complete. Until then it has no name, and disappears with this
// object or the process. It replaces no existing file, except the one that was there at the beginning, if
// `mayReplace` is set.
class NewFile {
public:
    explicit NewFile(const std::filesystem::path& path, bool mayReplace = false);
    ~NewFile();
    NewFile(const NewFile&) = delete;
    NewFile& operator=(const NewFile&) = delete;

    // Opens the file for writing. The caller closes the descriptor. Returns -1 and sets errno when there is
    // no room for the size, or when the file can't be created.
    int open(std::int64_t size = 0);
    // Gives the file its name, or a similar one when the name is taken.
    bool takePlace(int file);
    // The present name.
    std::string name() const { return _place.filename().string(); }

private:
    std::filesystem::path freeName() const;
    bool give(int file, const std::filesystem::path& name) const;
    bool replace(int file);
    // Removes unfinished files of killed processes.
    void removeLeftOvers() const;

    // An open descriptor, so that the folder can't be exchanged meanwhile.
    int _folder = -1;
    std::filesystem::path _place;
    // A temporary name, for disks that don't support files without a name.
    std::filesystem::path _firstName;
    const bool _mayReplace;
    // The file that was there at the beginning.
    std::optional<struct stat> _former;
};

} // namespace platform

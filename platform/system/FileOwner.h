#pragma once

#include <filesystem>

// Which files are to be trusted as much as the program that runs: those of its user, of the system, and of
// who owns the program and could have changed it instead.
namespace platform {

// Such a file, open as long as this lives. Whoever may rename files there can put another one in its place at
// any time, so what is open is to be read, copied or run, by `path`.
class TrustedFile {
public:
    // Follows no link at the end of the path.
    explicit TrustedFile(const std::filesystem::path& path);
    // For who has opened it and looked at it otherwise.
    explicit TrustedFile(int file) : _file(file) {}
    ~TrustedFile();
    TrustedFile(const TrustedFile&) = delete;
    TrustedFile& operator=(const TrustedFile&) = delete;

    // False when there is no such file, or somebody else could have written it.
    explicit operator bool() const { return _file >= 0; }
    // Leads to what is open, whatever has its name by now. To nothing when that is nothing.
    std::filesystem::path path() const;
    // Gives it another name, which takes no room, on the same disk. False where that can't be.
    bool linkTo(const std::filesystem::path& name) const;
    // Nobody but its owner reads it any more.
    void closeToOthers() const;

private:
    const int _file;
};

// Whether anybody else may put files there.
bool isSharedFolder(const std::filesystem::path& folder);

} // namespace platform

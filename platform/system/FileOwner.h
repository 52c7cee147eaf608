#pragma once

#include <filesystem>

// Decides which files are as trustworthy as the running program: those of its user, of the system, and of the
// program's owner, who could have changed the program itself.
namespace platform {

// A trusted file, kept open. Another user may be able to put a different file under the same name at any
// time. So read, copy or run the open file through `path`.
class TrustedFile {
public:
    // Does not follow a link at the end of the path.
    explicit TrustedFile(const std::filesystem::path& path);
    ~TrustedFile();
    TrustedFile(const TrustedFile&) = delete;
    TrustedFile& operator=(const TrustedFile&) = delete;

    // Returns false when there is no such file, or when another user could have changed it.
    explicit operator bool() const { return _file >= 0; }
    // A path to the open file, whatever has its name now. Leads nowhere when no file is open.
    std::filesystem::path path() const;

private:
    const int _file;
};

// Whether other users can create files in the folder.
bool isSharedFolder(const std::filesystem::path& folder);

} // namespace platform

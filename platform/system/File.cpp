/*
 * Carries out the file calls of Windows with the means of Linux. CreateFileW opens a descriptor
 * and puts it into a shared File behind a handle. The calls that take a handle fetch this File
 * again, and fail with ERROR_INVALID_HANDLE if there is none. The others work directly on paths,
 * which are converted to UTF-8 first. Copying and replacing end with a rename, so the target's
 * name changes from the old content to the complete new one in a single step.
 */
#include "platform/system/File.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>

#include "fileapi.h"
#include "platform/state/Database.h"
#include "platform/state/PendingDeletions.h"
#include "platform/system/Errors.h"
#include "platform/system/ProcessTable.h"
#include "text/Text.h"
#include "winbase.h"

namespace platform {

File::~File() {
    // The File owns its descriptor, so nobody else may close it.
    close(_descriptor);
}

} // namespace platform

using platform::failFromErrno;

namespace {

// A running program can be moved, but not replaced or deleted.
bool isInUse(const std::string& path) {
    struct stat file {};
    // Only an ordinary file that its owner may execute is worth the search through all processes.
    // A missing file is not in use.
    if (stat(path.c_str(), &file) != 0 || !S_ISREG(file.st_mode) || !(file.st_mode & S_IXUSR)) return false;
    const auto processes = platform::runningProcesses();
    return std::any_of(processes.begin(), processes.end(), [&](const auto& process) {
        struct stat program {};
        // Device and inode identify the file itself, so a program is also recognised after a move
        // or under a second name. A process that ends during the search has no such link any more
        // and does not count.
        return stat(("/proc/" + std::to_string(process.id) + "/exe").c_str(), &program) == 0 &&
               program.st_dev == file.st_dev && program.st_ino == file.st_ino;
    });
}

} // namespace

HANDLE CreateFileW(LPCWSTR name, DWORD access, DWORD, void*, DWORD disposition, DWORD attributes, HANDLE) {
    int flags = O_CLOEXEC;
    // The access is compared as a whole, and any other value, such as 0, opens the file for
    // reading only. A disposition that is not named below adds no flag, so the file must exist
    // already.
    flags |= access == (GENERIC_READ | GENERIC_WRITE) ? O_RDWR
             : access == GENERIC_WRITE                ? O_WRONLY
             : access == FILE_APPEND_DATA             ? O_WRONLY | O_APPEND
                                                      : O_RDONLY;
    if (disposition == CREATE_NEW) flags |= O_CREAT | O_EXCL;
    if (disposition == CREATE_ALWAYS) flags |= O_CREAT | O_TRUNC;
    if (disposition == OPEN_ALWAYS) flags |= O_CREAT;
    // With this attribute, the caller wants a link itself and not the file to which it leads.
    const bool isItself = (attributes & FILE_FLAG_OPEN_REPARSE_POINT) != 0;
    // Opening a pipe would block without O_NONBLOCK.
    if (isItself) flags |= O_NOFOLLOW | O_NONBLOCK;
    const auto path = text::toUtf8(name);
    int descriptor = open(path.c_str(), flags, S_IRUSR | S_IWUSR);
    // A process that holds a lease on the file makes others wait. On Windows, this is an oplock.
    if (descriptor < 0 && errno == EWOULDBLOCK)
        descriptor = open(path.c_str(), flags & ~O_NONBLOCK, S_IRUSR | S_IWUSR);
    // O_NOFOLLOW reports a link as ELOOP, and a socket can't be opened at all and gives ENXIO.
    // O_PATH still yields a descriptor, which can tell what the object is but can't read or write
    // it.
    if (descriptor < 0 && isItself && (errno == ELOOP || errno == ENXIO))
        descriptor = open(path.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC);
    if (descriptor < 0) {
        failFromErrno();
        return INVALID_HANDLE_VALUE;
    }
    return platform::openHandle(std::make_shared<platform::File>(descriptor));
}

BOOL CreateDirectoryW(LPCWSTR name, void*) {
    if (mkdir(text::toUtf8(name).c_str(), S_IRWXU) == 0) return TRUE;
    // For a folder, Windows reports ERROR_ALREADY_EXISTS, while errorFromErrno would give
    // ERROR_FILE_EXISTS.
    return platform::succeeded(errno == EEXIST ? ERROR_ALREADY_EXISTS : platform::errorFromErrno(errno));
}

BOOL WriteFile(HANDLE handle, const void* data, DWORD size, DWORD* written, void*) {
    if (written) *written = 0;
    const auto file = platform::objectOf<platform::File>(handle);
    if (!file) return platform::succeeded(ERROR_INVALID_HANDLE);
    auto next = static_cast<const char*>(data);
    for (DWORD left = size; left > 0;) {
        // Linux may take only a part of the data. If it takes 4096 of 10000 bytes, the next round
        // continues with the other 5904.
        const auto count = write(file->descriptor(), next, left);
        // A signal came before anything was written, so the same part is tried again.
        if (count < 0 && errno == EINTR) continue;
        // The caller still learns from written how much went out before the failure.
        if (count < 0) return failFromErrno();
        next += count;
        left -= static_cast<DWORD>(count);
        if (written) *written += static_cast<DWORD>(count);
    }
    return TRUE;
}

BOOL ReadFile(HANDLE handle, void* data, DWORD size, DWORD* read, void*) {
    const auto file = platform::objectOf<platform::File>(handle);
    if (!file) return platform::succeeded(ERROR_INVALID_HANDLE);
    // Reads only once, so fewer bytes than requested are still a success. TRUE with 0 bytes means
    // the end of the file.
    const auto count = ::read(file->descriptor(), data, size);
    *read = count > 0 ? static_cast<DWORD>(count) : 0;
    return count >= 0 ? TRUE : failFromErrno();
}

BOOL FlushFileBuffers(HANDLE handle) {
    const auto file = platform::objectOf<platform::File>(handle);
    if (!file) return platform::succeeded(ERROR_INVALID_HANDLE);
    return fsync(file->descriptor()) == 0 || failFromErrno();
}

BOOL GetFileInformationByHandle(HANDLE handle, BY_HANDLE_FILE_INFORMATION* information) {
    const auto file = platform::objectOf<platform::File>(handle);
    if (!file) return platform::succeeded(ERROR_INVALID_HANDLE);
    struct stat status {};
    if (fstat(file->descriptor(), &status) != 0) return failFromErrno();
    // Folders count as ordinary too. Links, pipes, sockets and devices are reported as reparse
    // points. The inode is split into a high and a low half, as the Windows structure requires.
    const bool isOrdinary = S_ISREG(status.st_mode) || S_ISDIR(status.st_mode);
    *information = {isOrdinary ? FILE_ATTRIBUTE_NORMAL : FILE_ATTRIBUTE_REPARSE_POINT,
                    static_cast<DWORD>(status.st_dev), static_cast<DWORD>(status.st_nlink),
                    static_cast<DWORD>(status.st_ino >> 32), static_cast<DWORD>(status.st_ino)};
    return TRUE;
}

BOOL LockFile(HANDLE handle, DWORD offsetLow, DWORD offsetHigh, DWORD sizeLow, DWORD sizeHigh) {
    const auto file = platform::objectOf<platform::File>(handle);
    if (!file) return platform::succeeded(ERROR_INVALID_HANDLE);
    // The zeros are needed, since Linux refuses this kind of lock if l_pid is not 0.
    struct flock range {};
    range.l_type = F_WRLCK;
    range.l_whence = SEEK_SET;
    // Joins two halves to 64 bits: a high part of 1 and a low part of 5 give 4294967301.
    range.l_start = static_cast<off_t>(offsetHigh) << 32 | offsetLow;
    range.l_len = static_cast<off_t>(sizeHigh) << 32 | sizeLow;
    // The lock belongs to the opened file and not to the process, so two handles of one process
    // exclude each other too. The call does not wait for a lock held by another.
    if (fcntl(file->descriptor(), F_OFD_SETLK, &range) == 0) return TRUE;
    if (errno != EAGAIN && errno != EACCES) return failFromErrno();
    SetLastError(ERROR_LOCK_VIOLATION);
    return FALSE;
}

BOOL DeleteFileW(LPCWSTR name) {
    return unlink(text::toUtf8(name).c_str()) == 0 || failFromErrno();
}

BOOL CopyFileW(LPCWSTR from, LPCWSTR to, BOOL failIfExists) {
    const std::filesystem::path target = text::toUtf8(to);
    if (failIfExists && access(target.c_str(), F_OK) == 0) return platform::succeeded(ERROR_FILE_EXISTS);
    auto copy = target;
    // The copy is written next to the target, since rename works only within one file system. The
    // process id keeps two copying processes apart: process 1234 writes "a.txt.1234" for "a.txt".
    copy += '.' + std::to_string(getpid());
    std::error_code failure, ignored;
    std::filesystem::copy_file(text::toUtf8(from), copy, std::filesystem::copy_options::overwrite_existing,
                               failure);
    if (!failure) std::filesystem::rename(copy, target, failure);
    // Has an error code of its own, so that the clean-up does not hide the first failure.
    if (failure) std::filesystem::remove(copy, ignored);
    return platform::succeeded(platform::errorFromErrno(failure.value()));
}

BOOL MoveFileExW(LPCWSTR from, LPCWSTR to, DWORD flags) {
    if (flags & MOVEFILE_DELAY_UNTIL_REBOOT) {
        // Only a deletion can be put off until the restart, not a move to another name.
        if (to) return platform::succeeded(ERROR_NOT_SUPPORTED);
        return platform::succeeded(platform::database::errorCodeOf([from] {
            // Stored as an absolute path, since the working directory can be another one at the
            // restart.
            platform::deleteAtRestart(text::toWide(std::filesystem::absolute(text::toUtf8(from)).string()));
            return ERROR_SUCCESS;
        }));
    }
    const auto target = text::toUtf8(to);
    if (!(flags & MOVEFILE_REPLACE_EXISTING) && access(target.c_str(), F_OK) == 0)
        return platform::succeeded(ERROR_ALREADY_EXISTS);
    // Linux would replace a running program without an error. The source needs no such test, since
    // it is only moved.
    if (isInUse(target)) return platform::succeeded(ERROR_ACCESS_DENIED);
    return std::rename(text::toUtf8(from).c_str(), target.c_str()) == 0 || failFromErrno();
}

BOOL ReplaceFileW(LPCWSTR replaced, LPCWSTR replacement, LPCWSTR backup, DWORD, void*, void*) {
    const auto target = text::toUtf8(replaced);
    const auto source = text::toUtf8(replacement);
    struct stat old {};
    if (stat(target.c_str(), &old) != 0) return failFromErrno();
    // With a backup, a running target only gets another name. The file that is lost is then the
    // former backup, so that one is tested instead.
    if (isInUse(backup ? text::toUtf8(backup) : target)) return platform::succeeded(ERROR_ACCESS_DENIED);
    // Another user with write access could put a link there.
    const int file = open(source.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
    if (file < 0) return failFromErrno();
    // If the owner can't be changed, the file also keeps its own rights.
    if (fchown(file, old.st_uid, old.st_gid) == 0) {
        // Other users keep their rights only if they could execute the old file. So 0755 stays
        // 0755, while 0644 becomes 0640. The rights follow the change of owner, so that those of
        // the group apply to the right group.
        const mode_t others = old.st_mode & S_IXOTH ? S_IRWXO : 0;
        fchmod(file, (old.st_mode & (S_IRWXU | S_IRWXG | others)) | S_IRUSR | S_IWUSR);
    }
    close(file);
    if (backup) {
        const auto former = text::toUtf8(backup);
        // link fails if the name is taken, so the former backup must go first.
        unlink(former.c_str());
        // The old file gets a second name instead of being moved. So the target's name exists at
        // every moment, even if the rename below fails.
        if (link(target.c_str(), former.c_str()) != 0) return failFromErrno();
    }
    if (std::rename(source.c_str(), target.c_str()) != 0) return failFromErrno();
    // If both names belong to the same file, rename does nothing, so remove the old name.
    unlink(source.c_str());
    return TRUE;
}

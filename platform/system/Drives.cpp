/*
 * Presents the mounted disks and network drives of Linux as the drives of Windows. mountedDrives
 * reads the kernel's list anew for each call. GetLogicalDriveStringsW hands out the names from it,
 * and the other calls look a name up again through findDrive, so callers should pass it back
 * unchanged. The file system of a drive is asked only for its free space, and for a network drive
 * this happens in a child process.
 */
#include <fcntl.h>
#include <spawn.h>
#include <sys/statvfs.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <optional>
#include <set>
#include <sstream>
#include <string>

#include "fileapi.h"
#include "platform/system/Errors.h"
#include "text/Text.h"
#include "winnetwk.h"

namespace {

// The name of the root folder, since many callers give "/" another meaning.
constexpr char rootFolder[] = "/./";

struct Mount {
    std::string type;
    std::string source;
};

// The kernel writes special characters as numbers, for example "\040" for a blank.
std::string unescaped(const std::string& word) {
    std::string text;
    for (std::size_t i = 0; i < word.size(); ++i) {
        // Three digits must follow the backslash. In "\040", they are read as an octal number,
        // which gives 32, the blank, and i moves on to the last digit.
        if (word[i] == '\\' && i + 3 < word.size()) {
            text += static_cast<char>(std::stoi(word.substr(i + 1, 3), nullptr, 8));
            i += 3;
        } else {
            text += word[i];
        }
    }
    return text;
}

bool isRemote(const std::string& type) {
    static const std::set<std::string> types = {"nfs", "nfs4", "cifs", "smb3", "ceph", "afs", "fuse.sshfs"};
    return types.count(type) > 0;
}

// The disks and network drives by their names. Does not contact any drive. A second mount of a drive, or of a
// part of it, is left out.
std::map<std::string, Mount> mountedDrives() {
    std::map<std::string, Mount> drives;
    std::set<std::string> known;
    std::ifstream mounts("/proc/self/mountinfo");
    for (std::string line; std::getline(mounts, line);) {
        std::istringstream words(line);
        std::string word, device, root, folder;
        // The first two words are the ids of the mount and of its parent, which are not needed.
        // Behind the folder stands a varying number of fields, so the next loop skips everything
        // up to the "-" before the type and the source.
        words >> word >> word >> device >> root >> folder;
        while (words >> word && word != "-") continue;
        Mount mount;
        words >> mount.type >> mount.source;
        mount.source = unescaped(mount.source);
        if (folder == "/") {
            // A second mount on the root folder hides the first one.
            drives[rootFolder] = mount;
            // Later mounts of the same device are then not listed as further drives.
            known.insert(device);
        } else if (root == "/" && (mount.source.rfind("/dev/", 0) == 0 || isRemote(mount.type)) &&
                   known.insert(device).second) {
            // The root is "/" only if the whole file system is mounted and not just a folder of
            // it. The insertion comes last in the condition, so a mount that fails the other tests
            // does not mark its device as known.
            drives[unescaped(folder) + '/'] = mount;
        }
    }
    return drives;
}

std::optional<Mount> findDrive(LPCWSTR root) {
    const auto drives = mountedDrives();
    // The names must be equal in every character: "/mnt/data/" is found, but "/mnt/data" is not.
    const auto drive = drives.find(text::toUtf8(root));
    return drive == drives.end() ? std::nullopt : std::optional(drive->second);
}

// Linux keeps links from the labels to the disks.
std::string labelOf(const std::string& source) {
    std::error_code ignored;
    // Both sides are resolved to the real device, since the source of a mount can be a link
    // itself.
    const auto disk = std::filesystem::canonical(source, ignored);
    for (const auto& link : std::filesystem::directory_iterator("/dev/disk/by-label", ignored)) {
        if (std::filesystem::canonical(link, ignored) == disk) return link.path().filename();
    }
    return {};
}

bool isRemovable(const std::string& source) {
    const auto name = std::filesystem::path(source).filename().native();
    std::error_code ignored;
    // The folder of a partition is inside the folder of its disk.
    const auto device = std::filesystem::canonical("/sys/class/block/" + name, ignored);
    for (const auto& folder : {device, device.parent_path()}) {
        char answer = '0';
        // A partition has no file of this name, so the loop goes on to its disk. For /dev/sda1, it
        // tries the folder sda1 first and then sda.
        if (std::ifstream(folder / "removable") >> answer) return answer == '1';
    }
    return false;
}

// A process that waits for a dead server can't be ended. So another program asks the server. It may stay
// behind, and does not count as a process of the machine.
bool askServer(const std::string& folder, struct statvfs& space) {
    int ends[2];
    // Because of O_CLOEXEC, the child keeps only the copy that becomes its standard output.
    if (pipe2(ends, O_CLOEXEC) != 0) return false;
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addopen(&files, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    posix_spawn_file_actions_adddup2(&files, ends[1], STDOUT_FILENO);
    posix_spawn_file_actions_addopen(&files, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
    // The format gives the block size and the numbers of all, free and available blocks, in the
    // order in which they are read below. The "--" keeps a folder's name from being taken for an
    // option.
    const char* const arguments[] = {"stat", "-f", "-c", "%S %b %f %a", "--", folder.c_str(), nullptr};
    char* const environment[] = {nullptr};
    pid_t child = 0;
    const int error = posix_spawn(&child, "/usr/bin/stat", &files, nullptr,
                                  const_cast<char* const*>(arguments), environment);
    posix_spawn_file_actions_destroy(&files);
    // The child must hold the only writing end. Otherwise the loop below would never see the end
    // of the data.
    close(ends[1]);
    std::string answer;
    char part[256];
    for (ssize_t size = 0; error == 0 && (size = read(ends[0], part, sizeof(part))) > 0;)
        answer.append(part, static_cast<std::size_t>(size));
    close(ends[0]);
    // Collects the ended child, which would otherwise remain as a zombie.
    if (error == 0) waitpid(child, nullptr, 0);
    std::istringstream numbers(answer);
    // If stat has failed, the answer lacks numbers, and the result is false.
    return bool(numbers >> space.f_frsize >> space.f_blocks >> space.f_bfree >> space.f_bavail);
}

void copy(const std::wstring& text, LPWSTR buffer, DWORD size) {
    // Cuts a text that is too long and always leaves room for the zero: with a size of 4, "ext4"
    // becomes "ext". A null buffer is skipped, so callers may leave out a text.
    if (buffer && size > 0) buffer[text.copy(buffer, size - 1)] = L'\0';
}

} // namespace

DWORD GetLogicalDriveStringsW(DWORD length, LPWSTR buffer) {
    std::wstring names;
    // Each name brings its own zero, and the one added below ends the list. For "/./" and "/mnt/",
    // the names take 4 + 6 = 10 characters. A length of 11 is enough and returns 10, while a
    // length of 10 writes nothing and returns 11.
    for (const auto& [name, mount] : mountedDrives()) names += text::toWide(name) + L'\0';
    if (names.size() >= length) return static_cast<DWORD>(names.size() + 1);
    buffer[names.copy(buffer, names.size())] = L'\0';
    return static_cast<DWORD>(names.size());
}

UINT GetDriveTypeW(LPCWSTR root) {
    const auto drive = findDrive(root);
    if (!drive) return DRIVE_NO_ROOT_DIR;
    if (isRemote(drive->type)) return DRIVE_REMOTE;
    if (drive->type == "iso9660" || drive->type == "udf") return DRIVE_CDROM;
    return isRemovable(drive->source) ? DRIVE_REMOVABLE : DRIVE_FIXED;
}

BOOL GetVolumeInformationW(LPCWSTR root, LPWSTR label, DWORD labelSize, DWORD*, DWORD*, DWORD*,
                           LPWSTR fileSystem, DWORD fileSystemSize) {
    const auto drive = findDrive(root);
    if (!drive) return platform::succeeded(ERROR_PATH_NOT_FOUND);
    // The source of a network drive names a server and not a disk, so there is no label to look
    // for.
    copy(isRemote(drive->type) ? L"" : text::toWide(labelOf(drive->source)), label, labelSize);
    copy(text::toWide(drive->type), fileSystem, fileSystemSize);
    return TRUE;
}

BOOL GetDiskFreeSpaceExW(LPCWSTR root, std::uint64_t* available, std::uint64_t* total, std::uint64_t* free) {
    struct statvfs space {};
    const auto folder = text::toUtf8(root);
    if (GetDriveTypeW(root) == DRIVE_REMOTE) {
        if (!askServer(folder, space)) return platform::succeeded(ERROR_NOT_CONNECTED);
    } else if (statvfs(folder.c_str(), &space) != 0) {
        return platform::failFromErrno();
    }
    // The numbers of blocks are multiplied in 64 bits: 1000 blocks of 4096 bytes give 4096000. The
    // available space can be smaller than the free space, since a file system may reserve a part
    // for root.
    if (available) *available = std::uint64_t{space.f_bavail} * space.f_frsize;
    if (total) *total = std::uint64_t{space.f_blocks} * space.f_frsize;
    if (free) *free = std::uint64_t{space.f_bfree} * space.f_frsize;
    return TRUE;
}

DWORD WNetGetUniversalNameW(LPCWSTR path, DWORD, void* buffer, DWORD* size) {
    const auto drive = findDrive(path);
    if (!drive || !isRemote(drive->type)) return ERROR_NOT_CONNECTED;
    const auto name = text::toWide(drive->source);
    // Counted in bytes, since the structure and the text behind it share the caller's buffer.
    const auto needed = static_cast<DWORD>(sizeof(UNIVERSAL_NAME_INFOW) + (name.size() + 1) * sizeof(WCHAR));
    if (*size < needed) {
        *size = needed;
        return ERROR_MORE_DATA;
    }
    auto* const information = static_cast<UNIVERSAL_NAME_INFOW*>(buffer);
    // Adding 1 moves past the whole structure, to the first byte behind it. The pointer is valid
    // only as long as the caller keeps the buffer.
    information->lpUniversalName = reinterpret_cast<LPWSTR>(information + 1);
    copy(name, information->lpUniversalName, static_cast<DWORD>(name.size() + 1));
    return ERROR_SUCCESS;
}

#include "platform/system/ChosenFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <charconv>
#include <climits>
#include <csignal>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "platform/state/Accounts.h"
#include "platform/state/MachineFolder.h"
#include "platform/system/FileOwner.h"
#include "platform/system/Identity.h"
#include "text/Random.h"
#include "text/Text.h"

namespace platform {

namespace fs = std::filesystem;

namespace {

constexpr int mostLinks = 40;
constexpr char ending[] = ".part";
constexpr std::size_t uuidSize = 36;

// A path to the open file, through its descriptor.
fs::path pathOf(int descriptor) {
    return "/proc/self/fd/" + std::to_string(descriptor);
}

void closeIfOpen(int descriptor) {
    if (descriptor >= 0) close(descriptor);
}

// The owner of a folder can create links in it. A process that may open everything must not follow them.
bool isTrusted(const struct stat& link, int folder) {
    struct stat around {};
    return link.st_uid == geteuid() || link.st_uid == 0 ||
           (geteuid() != 0 && fstat(folder, &around) == 0 && around.st_uid == link.st_uid);
}

std::string targetOf(int link) {
    std::array<char, PATH_MAX> target{};
    const auto size = readlinkat(link, "", target.data(), target.size());
    return {target.data(), static_cast<std::size_t>(size < 0 ? 0 : size)};
}

std::optional<struct stat> infoOf(const fs::path& path) {
    struct stat info {};
    return lstat(path.c_str(), &info) == 0 ? std::optional(info) : std::nullopt;
}

// Only checks the free space and does not reserve it: the technician may never send an announced file. Some
// disks don't report their free space.
bool hasRoomFor(std::int64_t size, int folder) {
    std::error_code unknown;
    const auto disk = fs::space(pathOf(folder), unknown);
    return disk.capacity == 0 || disk.available >= static_cast<std::uintmax_t>(size);
}

// Compares two files. The first one may have no name.
bool hasSameContent(const fs::path& one, const fs::path& other) {
    std::error_code error;
    if (fs::file_size(one, error) != fs::file_size(other, error) || error) return false;
    std::ifstream first(one, std::ios::binary), second(other, std::ios::binary);
    using Bytes = std::istreambuf_iterator<char>;
    return first && second && std::equal(Bytes(first), {}, Bytes(second), {});
}

struct Place {
    // -1 when the path leads nowhere.
    int folder = -1;
    std::string name;
};

// Follows the path step by step, always from an open folder. The last part may be a link that must not be
// followed.
Place findPlace(fs::path way) {
    const auto begin = [&] {
        const int folder = ::open(way.is_absolute() ? "/" : ".", O_PATH | O_DIRECTORY | O_CLOEXEC);
        way = way.relative_path();
        return folder;
    };
    int folder = begin();
    for (int links = 0; folder >= 0;) {
        const auto name = way.empty() ? std::string(".") : way.begin()->string();
        fs::path rest;
        for (auto step = way.begin(); step != way.end(); ++step) {
            if (step != way.begin()) rest /= *step;
        }
        const int next = openat(folder, name.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC);
        struct stat found {};
        const bool isLink = next >= 0 && fstat(next, &found) == 0 && S_ISLNK(found.st_mode);
        if (isLink && isTrusted(found, folder) && ++links <= mostLinks) {
            way = targetOf(next) / rest;
            close(next);
            if (!way.is_absolute()) continue;
            close(folder);
            folder = begin();
            continue;
        }
        if (rest.empty()) {
            closeIfOpen(next);
            return {folder, name};
        }
        close(folder);
        // A link that is left at this point must not be followed.
        folder = next;
        way = rest;
    }
    return {};
}

// All users of the machine share one account of the host. So this checks what Windows allows by default: each
// user has a private folder, and only administrators can write in the folders of programs.
bool isClosed(const Place& place, bool toWriters) {
    const auto user = threadIdentity();
    if (place.folder < 0 || user.isAdministrator() || user.sid == processIdentity().sid) return false;
    std::error_code failed;
    const auto path = fs::read_symlink(pathOf(place.folder), failed).lexically_relative(machineFolder());
    std::vector<std::string> steps(path.begin(), path.end());
    steps.resize(2);
    return steps[0] == "users" ? steps[1] != text::toUtf8(findAccount(user.sid).value_or(Account{}).name)
                               : toWriters && (steps[0] == "Program Files" || steps[0] == "System32");
}

Place findOpenPlace(const fs::path& way, bool toWriters) {
    const auto place = findPlace(way);
    if (!isClosed(place, toWriters)) return place;
    closeIfOpen(place.folder);
    errno = EACCES;
    return {};
}

} // namespace

int openChosenFile(const fs::path& path, const std::function<bool(const fs::path& place)>& isAllowed) {
    const auto place = findOpenPlace(path, false);
    if (place.folder < 0) return -1;
    // Check the type before opening the file: opening a pipe could block.
    const int found = openat(place.folder, place.name.c_str(), O_PATH | O_CLOEXEC | O_NOFOLLOW);
    close(place.folder);
    struct stat about {};
    const bool isFile = found >= 0 && fstat(found, &about) == 0 && S_ISREG(about.st_mode);
    std::error_code failed;
    const bool isOpened = isFile && (!isAllowed || isAllowed(fs::read_symlink(pathOf(found), failed)));
    const int file = isOpened ? open(pathOf(found).c_str(), O_RDONLY | O_CLOEXEC) : -1;
    closeIfOpen(found);
    return file;
}

NewFile::NewFile(const fs::path& path, bool mayReplace) : _mayReplace(mayReplace) {
    const auto place = findOpenPlace(path, true);
    _folder = place.folder;
    if (_folder >= 0) _place = pathOf(_folder) / place.name;
}

NewFile::~NewFile() {
    if (!_firstName.empty()) unlink(_firstName.c_str());
    closeIfOpen(_folder);
}

int NewFile::open(std::int64_t size) {
    if (_folder < 0) return -1;
    _former = infoOf(_place);
    if (_mayReplace && _former && !S_ISREG(_former->st_mode) && !S_ISLNK(_former->st_mode)) {
        errno = EISDIR;
        return -1;
    }
    // A link of another user is replaced.
    const bool isFile = _former && S_ISREG(_former->st_mode);
    if (isFile && _mayReplace && access(_place.c_str(), W_OK) != 0) return -1;

    removeLeftOvers();
    if (!hasRoomFor(size, _folder)) {
        errno = ENOSPC;
        return -1;
    }
    constexpr mode_t rights = S_IRUSR | S_IWUSR | S_IRGRP | S_IWGRP | S_IROTH | S_IWOTH;
    int file = ::open(pathOf(_folder).c_str(), O_TMPFILE | O_WRONLY | O_CLOEXEC, rights);
    if (file < 0 && (errno == EOPNOTSUPP || errno == EISDIR || errno == ENOENT)) {
        _firstName = freeName();
        file = ::open(_firstName.c_str(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, rights);
    }
    if (file < 0) return -1;
    // Keep the rights of the former file, but not those of another user's file.
    if (isFile && _mayReplace && _former->st_uid == geteuid()) fchmod(file, _former->st_mode & 07777);
    return file;
}

bool NewFile::takePlace(int file) {
    if (give(file, _place)) return true;
    if (errno != EEXIST) return false;
    if (_mayReplace && replace(file)) return true;
    // The content may already be there, after a crash behind this step. Check the owner: another user could
    // still change a file of theirs.
    if (const TrustedFile there(_place); there && hasSameContent(pathOf(file), there.path())) return true;
    for (int number = 2;; ++number) {
        const auto name = _place.stem().string() + " (" + std::to_string(number) + ')';
        const auto place = _place.parent_path() / (name + _place.extension().string());
        if (give(file, place)) {
            _place = place;
            return true;
        }
        if (errno != EEXIST) return false;
    }
}

// Fails when there is already another file.
bool NewFile::give(int file, const fs::path& name) const {
    if (_firstName.empty())
        return linkat(AT_FDCWD, pathOf(file).c_str(), AT_FDCWD, name.c_str(), AT_SYMLINK_FOLLOW) == 0;
    // The file has two names for a moment. The destructor removes the first one.
    return link(_firstName.c_str(), name.c_str()) == 0 ||
           (errno != EEXIST &&
            renameat2(AT_FDCWD, _firstName.c_str(), AT_FDCWD, name.c_str(), RENAME_NOREPLACE) == 0);
}

// Only replaces the file that was there at the beginning, not one that was saved since.
bool NewFile::replace(int file) {
    const auto isFormer = [this](const fs::path& name) {
        const auto now = infoOf(name);
        return now && _former && now->st_dev == _former->st_dev && now->st_ino == _former->st_ino &&
               now->st_size == _former->st_size && now->st_mtim.tv_sec == _former->st_mtim.tv_sec &&
               now->st_mtim.tv_nsec == _former->st_mtim.tv_nsec;
    };
    if (!isFormer(_place)) return false;
    // Only a file with a name can replace another one.
    if (_firstName.empty()) {
        const auto name = freeName();
        if (!give(file, name)) return false;
        _firstName = name;
    }
    const auto exchange = [this] {
        return renameat2(AT_FDCWD, _firstName.c_str(), AT_FDCWD, _place.c_str(), RENAME_EXCHANGE) == 0;
    };
    if (!exchange()) return std::rename(_firstName.c_str(), _place.c_str()) == 0;
    return isFormer(_firstName) || !exchange();
}

// Short, since the file's own name may have the maximum length.
fs::path NewFile::freeName() const {
    return pathOf(_folder) / (std::to_string(getpid()) + '.' + common::util::generateUuid() + ending);
}

void NewFile::removeLeftOvers() const {
    std::error_code error;
    for (fs::directory_iterator entry(pathOf(_folder), error), end; !error && entry != end;
         entry.increment(error)) {
        const auto name = entry->path().filename().string();
        pid_t writer = 0;
        const auto* const dot = std::from_chars(name.data(), name.data() + name.size(), writer).ptr;
        const bool isOurs = writer > 0 && *dot == '.' && entry->path().extension() == ending &&
                            name.data() + name.size() - dot == 1 + uuidSize + sizeof(ending) - 1;
        std::error_code ignored;
        if (isOurs && kill(writer, 0) != 0 && errno == ESRCH) fs::remove(entry->path(), ignored);
    }
}

} // namespace platform

// Named memory that processes share. It exists while a process has it open. Real: the name is a folder with
// links to the descriptors of these processes. The links stop working when their processes end.

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <map>
#include <mutex>
#include <string>

#include "platform/state/LockFile.h"
#include "platform/state/MachineFolder.h"
#include "platform/system/Errors.h"
#include "platform/system/Identity.h"
#include "platform/system/Object.h"
#include "text/Text.h"
#include "text/Url.h"
#include "winbase.h"

using namespace platform;

namespace {

constexpr char guardName[] = "memory";
constexpr char fileName[] = "shared";

class FileMapping final : public Object {
public:
    // Sets `error` when other processes can't find the memory through this one.
    FileMapping(int file, const std::filesystem::path& name, std::error_code& error)
        : file(file), _link(name / (std::to_string(getpid()) + '-' + std::to_string(file))) {
        std::filesystem::create_directory(name, error);
        // A former process with the same id may have left a link.
        std::filesystem::remove(_link, error);
        std::filesystem::create_symlink("/proc/" + std::to_string(getpid()) + "/fd/" + std::to_string(file),
                                        _link, error);
    }
    ~FileMapping() override {
        std::error_code ignored;
        std::filesystem::remove(_link, ignored);
        close(file);
    }

    std::size_t size() const {
        struct stat about {};
        return fstat(file, &about) == 0 ? static_cast<std::size_t>(about.st_size) : 0;
    }

    const int file;

private:
    const std::filesystem::path _link;
};

// The mapped addresses with their sizes.
struct Views {
    std::mutex mutex;
    std::map<const void*, std::size_t> all;
};

Views& views() {
    static auto& instance = *new Views;
    return instance;
}

std::filesystem::path pathOf(std::wstring_view name) {
    constexpr std::wstring_view local = L"Local\\";
    std::string session;
    if (name.substr(0, local.size()) == local) {
        name.remove_prefix(local.size());
        session = std::to_string(processIdentity().session) + '-';
    }
    const auto folder = machineFolder() / "memory";
    std::error_code ignored;
    std::filesystem::create_directory(folder, ignored);
    return folder / common::util::urlEncode(session + text::toUtf8(name));
}

// Returns -1 when the memory does not exist. After the end of its processes, their ids may lead to other
// files.
int openShared(const std::filesystem::path& name) {
    std::error_code error;
    for (const auto& link : std::filesystem::directory_iterator(name, error)) {
        const auto descriptor = std::filesystem::read_symlink(link.path(), error);
        const auto target = error ? "" : std::filesystem::read_symlink(descriptor, error).string();
        if (target.rfind(std::string("/memfd:") + fileName, 0) != 0) continue;
        if (const int file = open(link.path().c_str(), O_RDWR | O_CLOEXEC); file >= 0) return file;
    }
    return -1;
}

} // namespace

HANDLE CreateFileMappingW(HANDLE file, SECURITY_ATTRIBUTES*, DWORD, DWORD, DWORD size, LPCWSTR name) {
    if (file != INVALID_HANDLE_VALUE || size == 0) return succeeded(ERROR_INVALID_PARAMETER), nullptr;
    const LockFile guard(guardName);
    if (!guard.lock()) return succeeded(ERROR_ACCESS_DENIED), nullptr;
    const auto path = pathOf(name);
    std::error_code error;
    if (const int known = openShared(path); known >= 0) {
        SetLastError(ERROR_ALREADY_EXISTS);
        return openHandle(std::make_shared<FileMapping>(known, path, error));
    }
    const int memory = memfd_create(fileName, MFD_CLOEXEC | MFD_ALLOW_SEALING);
    if (memory < 0) return succeeded(errorFromErrno(errno)), nullptr;
    auto mapping = std::make_shared<FileMapping>(memory, path, error);
    if (error) return succeeded(ERROR_ACCESS_DENIED), nullptr;
    // Prevents all changes of the size: a smaller file would crash the processes that have mapped it.
    if (ftruncate(memory, size) != 0 || fcntl(memory, F_ADD_SEALS, F_SEAL_SHRINK | F_SEAL_GROW) != 0) {
        return succeeded(errorFromErrno(errno)), nullptr;
    }
    SetLastError(ERROR_SUCCESS);
    return openHandle(std::move(mapping));
}

HANDLE OpenFileMappingW(DWORD, BOOL, LPCWSTR name) {
    const auto path = pathOf(name);
    const int file = openShared(path);
    if (file < 0) return succeeded(ERROR_FILE_NOT_FOUND), nullptr;
    std::error_code ignored;
    return openHandle(std::make_shared<FileMapping>(file, path, ignored));
}

void* MapViewOfFile(HANDLE handle, DWORD, DWORD, DWORD, SIZE_T size) {
    const auto mapping = objectOf<FileMapping>(handle);
    if (!mapping) return succeeded(ERROR_INVALID_HANDLE), nullptr;
    const auto whole = mapping->size();
    if (size == 0) size = whole;
    if (size == 0 || size > whole) return succeeded(ERROR_ACCESS_DENIED), nullptr;
    void* const address = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, mapping->file, 0);
    if (address == MAP_FAILED) return succeeded(errorFromErrno(errno)), nullptr;
    const std::lock_guard lock(views().mutex);
    views().all[address] = size;
    return address;
}

BOOL UnmapViewOfFile(const void* address) {
    const std::lock_guard lock(views().mutex);
    const auto view = views().all.find(address);
    if (view == views().all.end()) return succeeded(ERROR_INVALID_PARAMETER);
    munmap(const_cast<void*>(address), view->second);
    views().all.erase(view);
    return TRUE;
}

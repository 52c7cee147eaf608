#include "system/FileLock.h"

#include <memory>

namespace common {
namespace {

constexpr DWORD lockedBytes = 255;

// Whether the path still leads to this file.
bool isAt(const std::wstring& path, const ScopedHandle& file) {
    const ScopedHandle found(CreateFileW(path.c_str(), GENERIC_READ,
                                         FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE, nullptr,
                                         OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, nullptr));
    BY_HANDLE_FILE_INFORMATION one{}, other{};
    return GetFileInformationByHandle(file.get(), &one) && GetFileInformationByHandle(found.get(), &other) &&
           one.dwVolumeSerialNumber == other.dwVolumeSerialNumber &&
           one.nFileIndexHigh == other.nFileIndexHigh && one.nFileIndexLow == other.nFileIndexLow;
}

} // namespace

bool FileLock::acquire(const std::wstring& path) {
    static std::unique_ptr<FileLock> held;
    held.reset();
    auto lock = std::make_unique<FileLock>(path);
    if (!lock->lock()) return false;
    held = std::move(lock);
    return true;
}

bool FileLock::lock() {
    do {
        _file.reset(CreateFileW(_path.c_str(), GENERIC_READ | GENERIC_WRITE,
                                FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE, nullptr, OPEN_ALWAYS,
                                FILE_ATTRIBUTE_NORMAL, nullptr));
        if (!_file.isValid() || !LockFile(_file.get(), 0, 0, lockedBytes, 0)) {
            _file.reset();
            return false;
        }
        // The former holder may have removed this file just before. The next process would lock a new one.
    } while (!isAt(_path, _file));
    return true;
}

FileLock::~FileLock() {
    // While it is still locked: another process must not lock a file that is about to go.
    if (_file.isValid()) DeleteFileW(_path.c_str());
}

} // namespace common

#include "common/AtomicFile.h"

#include <algorithm>

#include "windows.h"

namespace common {
namespace {

bool writeAll(HANDLE file, std::string_view content) {
    constexpr std::size_t chunk = 1 << 30;
    for (; !content.empty(); content.remove_prefix(std::min(chunk, content.size()))) {
        DWORD written = 0;
        if (!WriteFile(file, content.data(), static_cast<DWORD>(std::min(chunk, content.size())), &written,
                       nullptr)) {
            return false;
        }
    }
    return FlushFileBuffers(file);
}

} // namespace

bool replaceFile(const std::wstring& path, std::string_view content) {
    // No other thread of the computer uses this name, and what a crash may have left there is of no use.
    const auto fresh = path + L"." + std::to_wstring(GetCurrentThreadId()) + L".new";
    DeleteFileW(fresh.c_str());
    const auto file =
        CreateFileW(fresh.c_str(), GENERIC_WRITE, 0, nullptr, CREATE_NEW, FILE_ATTRIBUTE_NORMAL, nullptr);
    if (file == INVALID_HANDLE_VALUE) return false;

    const bool written = writeAll(file, content);
    CloseHandle(file);
    if (written && (ReplaceFileW(path.c_str(), fresh.c_str(), nullptr, 0, nullptr, nullptr) ||
                    (GetLastError() == ERROR_FILE_NOT_FOUND &&
                     MoveFileExW(fresh.c_str(), path.c_str(), MOVEFILE_REPLACE_EXISTING)))) {
        return true;
    }
    const auto cause = GetLastError();
    DeleteFileW(fresh.c_str());
    SetLastError(cause);
    return false;
}

} // namespace common

#include "common/Files.h"

#include <algorithm>

#include "common/Folders.h"
#include "common/ScopedHandle.h"
#include "text/Text.h"
#include "windows.h"

namespace common {
namespace {

namespace fs = std::filesystem;

std::wstring wide(const fs::path& path) {
    return text::toWide(path.string());
}

HANDLE open(const fs::path& path, DWORD access, DWORD disposition) {
    return CreateFileW(wide(path).c_str(), access, FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE,
                       nullptr, disposition, FILE_FLAG_OPEN_REPARSE_POINT, nullptr);
}

// Asked of the open file: its name may stand for another one by now.
bool isLink(HANDLE file) {
    BY_HANDLE_FILE_INFORMATION about{};
    return !GetFileInformationByHandle(file, &about) ||
           (about.dwFileAttributes & FILE_ATTRIBUTE_REPARSE_POINT);
}

bool hasOtherNames(HANDLE file) {
    BY_HANDLE_FILE_INFORMATION about{};
    return GetFileInformationByHandle(file, &about) && about.nNumberOfLinks > 1;
}

bool writeAll(HANDLE file, std::string_view content) {
    constexpr std::size_t chunk = 1 << 30;
    for (; !content.empty(); content.remove_prefix(std::min(chunk, content.size()))) {
        DWORD written = 0;
        if (!WriteFile(file, content.data(), static_cast<DWORD>(std::min(chunk, content.size())), &written,
                       nullptr))
            return false;
    }
    return true;
}

// A log can grow anew, and the customer's answers can't be had again. An installation that this process is
// only making has no logs.
void makeRoomFor(const fs::path& path) {
    std::error_code error;
    const auto here = util::getModuleDirectory();
    const auto place = fs::absolute(path, error).lexically_relative(here);
    if (place.empty() || *place.begin() == "..") return;
    for (const auto& file : fs::directory_iterator(here / "appdata", error))
        if (file.path().extension() == ".log") fs::remove(file, error);
}

} // namespace

bool takePlace(const fs::path& path, const fs::path& fresh, const fs::path& former) {
    const auto formerName = wide(former);
    if (ReplaceFileW(wide(path).c_str(), wide(fresh).c_str(), former.empty() ? nullptr : formerName.c_str(),
                     0, nullptr, nullptr))
        return true;
    return GetLastError() == ERROR_FILE_NOT_FOUND &&
           MoveFileExW(wide(fresh).c_str(), wide(path).c_str(), MOVEFILE_REPLACE_EXISTING);
}

bool replaceFile(const fs::path& path, std::string_view content) {
    // Each file has one writer. When that was killed here, its next write replaces this file.
    const auto fresh = path.string() + ".new";
    const auto write = [&] {
        DeleteFileW(wide(fresh).c_str());
        const ScopedHandle file(open(fresh, GENERIC_WRITE, CREATE_NEW));
        return file.isValid() && writeAll(file.get(), content) && FlushFileBuffers(file.get());
    };
    bool isWritten = write();
    if (!isWritten && GetLastError() == ERROR_DISK_FULL) {
        makeRoomFor(path);
        isWritten = write();
    }
    if (isWritten && takePlace(path, fresh)) return true;
    const auto cause = GetLastError();
    DeleteFileW(wide(fresh).c_str());
    SetLastError(cause);
    return false;
}

bool appendToFile(const fs::path& path, std::string_view text) {
    ScopedHandle file(open(path, FILE_APPEND_DATA, OPEN_ALWAYS));
    if (file.isValid() && (isLink(file.get()) || hasOtherNames(file.get()))) {
        DeleteFileW(wide(path).c_str());
        file.reset(open(path, FILE_APPEND_DATA, CREATE_NEW));
    }
    return file.isValid() && writeAll(file.get(), text);
}

std::string readFile(const fs::path& path) {
    const ScopedHandle file(open(path, GENERIC_READ, OPEN_EXISTING));
    if (!file.isValid() || isLink(file.get())) return {};
    std::string content;
    char part[1 << 16];
    for (DWORD size = 0; ReadFile(file.get(), part, sizeof(part), &size, nullptr) && size > 0;) {
        content.append(part, size);
        if (content.size() > mostOwnBytes) return {};
    }
    return content;
}

} // namespace common

#include "common/AtomicFile.h"

#include <algorithm>
#include <charconv>
#include <filesystem>

#include "common/OwnFile.h"
#include "common/ScopedHandle.h"
#include "text/Text.h"
#include "windows.h"

namespace common {
namespace {

constexpr auto unfinished = ".new";
constexpr std::size_t spareSize = 16 * 1024;

// No other thread of the computer uses this name, and nothing is there.
std::wstring unfinishedName(const std::wstring& path) {
    auto name = path + L'.' + std::to_wstring(GetCurrentProcessId()) + L'.' +
                std::to_wstring(GetCurrentThreadId()) + text::toWide(unfinished);
    DeleteFileW(name.c_str());
    return name;
}

bool isRunning(DWORD processId) {
    const ScopedHandle process(OpenProcess(SYNCHRONIZE, FALSE, processId));
    return process.isValid() && WaitForSingleObject(process.get(), 0) == WAIT_TIMEOUT;
}

bool writeAll(HANDLE file, std::string_view content) {
    constexpr std::size_t chunk = 1 << 30;
    for (; !content.empty(); content.remove_prefix(std::min(chunk, content.size()))) {
        DWORD written = 0;
        if (!WriteFile(file, content.data(), static_cast<DWORD>(std::min(chunk, content.size())), &written,
                       nullptr)) {
            return false;
        }
    }
    return true;
}

std::size_t sizeOf(const std::wstring& path) {
    std::error_code unknown;
    const std::filesystem::path file = text::toUtf8(path);
    if (std::filesystem::is_symlink(file, unknown)) return 0;
    const auto size = std::filesystem::file_size(file, unknown);
    return unknown ? 0 : static_cast<std::size_t>(size);
}

// Never shorter than before: what a file gives back is taken by others.
bool fillSpare(const std::wstring& spare, std::string text, bool isNeeded) {
    const ScopedHandle file(openOwnFile(text::toUtf8(spare), GENERIC_WRITE));
    text.resize(std::max({text.size(), spareSize, sizeOf(spare)}), ' ');
    return file.isValid() && writeAll(file.get(), text) && (!isNeeded || FlushFileBuffers(file.get()));
}

} // namespace

bool takePlace(const std::wstring& path, const std::wstring& fresh, const wchar_t* former) {
    if (ReplaceFileW(path.c_str(), fresh.c_str(), former, 0, nullptr, nullptr)) return true;
    return GetLastError() == ERROR_FILE_NOT_FOUND &&
           MoveFileExW(fresh.c_str(), path.c_str(), MOVEFILE_REPLACE_EXISTING);
}

bool replaceFile(const std::wstring& path, std::string_view content) {
    const auto fresh = unfinishedName(path);
    const auto file =
        CreateFileW(fresh.c_str(), GENERIC_WRITE, 0, nullptr, CREATE_NEW, FILE_ATTRIBUTE_NORMAL, nullptr);
    if (file == INVALID_HANDLE_VALUE) return false;

    const bool written = writeAll(file, content) && FlushFileBuffers(file);
    CloseHandle(file);
    if (written && takePlace(path, fresh, nullptr)) return true;
    const auto cause = GetLastError();
    DeleteFileW(fresh.c_str());
    SetLastError(cause);
    return false;
}

std::wstring spareOf(const std::wstring& path) {
    return path + L".spare";
}

std::filesystem::path outdatedMarkOf(const std::wstring& path) {
    return text::toUtf8(path) + ".outdated";
}

bool keepSpare(const std::wstring& path) {
    const auto spare = spareOf(path);
    return sizeOf(spare) >= spareSize || fillSpare(spare, {}, false);
}

std::error_code removeIntoSpare(const std::wstring& path) {
    const auto spare = spareOf(path);
    std::error_code error;
    if (sizeOf(path) > sizeOf(spare)) {
        std::filesystem::rename(text::toUtf8(path), text::toUtf8(spare), error);
    } else {
        std::filesystem::remove(text::toUtf8(path), error);
    }
    fillSpare(spare, {}, false);
    return error;
}

bool replaceFileFromSpare(const std::wstring& path, std::string text) {
    if (path.empty()) return false;
    const auto spare = spareOf(path);
    const auto former = unfinishedName(path);
    if (!fillSpare(spare, std::move(text), true) || !takePlace(path, spare, former.c_str())) return false;
    // The first time there was none. And what has been removed from the text is in no other file either.
    MoveFileExW(former.c_str(), spare.c_str(), MOVEFILE_REPLACE_EXISTING);
    fillSpare(spare, {}, false);
    return true;
}

void removeUnfinished(const std::wstring& path) {
    namespace fs = std::filesystem;
    std::error_code error;
    const auto file = fs::absolute(text::toUtf8(path), error);
    const auto start = file.filename().string() + '.';
    for (const auto& entry : fs::directory_iterator(file.parent_path(), error)) {
        const auto name = entry.path().filename().string();
        DWORD writer = 0;
        if (name.compare(0, start.size(), start) == 0 && entry.path().extension() == unfinished &&
            std::from_chars(&name[start.size()], name.data() + name.size(), writer).ec == std::errc() &&
            !isRunning(writer)) {
            fs::remove(entry.path(), error);
        }
    }
}

} // namespace common

/*
 * Replaces files by writing a neighbour with a unique name, flushing it and moving it into place,
 * so a reader finds either the old or the new content. The neighbour's name holds the ids of the
 * writing process and thread. The cleanup relies on this: it reads the process id back from the
 * name and spares files whose writer still runs.
 */
#include "common/AtomicFile.h"

#include <algorithm>
#include <charconv>
#include <filesystem>

#include "common/Folders.h"
#include "common/ScopedHandle.h"
#include "text/Text.h"
#include "windows.h"

namespace common {
namespace {

constexpr auto unfinished = ".new";

// No other thread of the computer uses this name, and nothing is there.
std::wstring unfinishedName(const std::wstring& path) {
    // For "a.json" this gives "a.json.1234.56.new". Ids are used again, so a killed process may
    // have left this very name, and CREATE_NEW would then fail.
    auto name = path + L'.' + std::to_wstring(GetCurrentProcessId()) + L'.' +
                std::to_wstring(GetCurrentThreadId()) + text::toWide(unfinished);
    DeleteFileW(name.c_str());
    return name;
}

bool isRunning(DWORD processId) {
    const ScopedHandle process(OpenProcess(SYNCHRONIZE, FALSE, processId));
    // A process handle is signalled once the process has ended, so a timeout after no wait means
    // that it still runs.
    return process.isValid() && WaitForSingleObject(process.get(), 0) == WAIT_TIMEOUT;
}

bool writeAll(HANDLE file, std::string_view content) {
    // WriteFile takes a 32-bit length, so longer content goes out in pieces of 1 GiB.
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

// A log can grow anew, and what the customer says can't be said again by anybody else. Of an installation
// that another process of the client is about to make, nobody has logs.
void makeRoomFor(const std::wstring& path) {
    namespace fs = std::filesystem;
    std::error_code error;
    const auto here = util::getModuleDirectory();
    const auto place = fs::absolute(text::toUtf8(path), error).lexically_relative(here);
    // The relative path is empty on another drive and starts with ".." outside the program's
    // folder. In both cases no logs are deleted.
    if (place.empty() || *place.begin() == "..") return;
    for (const auto& file : fs::directory_iterator(here / "appdata", error))
        if (file.path().extension() == ".log") fs::remove(file, error);
}

} // namespace

bool takePlace(const std::wstring& path, const std::wstring& fresh, const wchar_t* former) {
    if (ReplaceFileW(path.c_str(), fresh.c_str(), former, 0, nullptr, nullptr)) return true;
    // ReplaceFileW needs an existing target. For the first version of a file a plain move does the
    // work.
    return GetLastError() == ERROR_FILE_NOT_FOUND &&
           MoveFileExW(fresh.c_str(), path.c_str(), MOVEFILE_REPLACE_EXISTING);
}

bool replaceFile(const std::wstring& path, std::string_view content) {
    const auto fresh = unfinishedName(path);
    const auto write = [&] {
        // The handle closes when the lambda returns, before the file is renamed.
        const ScopedHandle file(CreateFileW(fresh.c_str(), GENERIC_WRITE, 0, nullptr, CREATE_NEW,
                                            FILE_ATTRIBUTE_NORMAL, nullptr));
        return file.isValid() && writeAll(file.get(), content) && FlushFileBuffers(file.get());
    };
    bool isWritten = write();
    if (!isWritten && GetLastError() == ERROR_DISK_FULL) {
        // The partial file takes up room itself, and the second attempt with CREATE_NEW needs the
        // name to be free.
        DeleteFileW(fresh.c_str());
        makeRoomFor(path);
        isWritten = write();
    }
    if (isWritten && takePlace(path, fresh, nullptr)) return true;
    // Deleting may change the last error, and the caller should get the cause of the failure.
    const auto cause = GetLastError();
    DeleteFileW(fresh.c_str());
    SetLastError(cause);
    return false;
}

void removeUnfinished(const std::wstring& path) {
    namespace fs = std::filesystem;
    std::error_code error;
    const auto file = fs::absolute(text::toUtf8(path), error);
    const auto start = file.filename().string() + '.';
    for (const auto& entry : fs::directory_iterator(file.parent_path(), error)) {
        const auto name = entry.path().filename().string();
        DWORD writer = 0;
        // After "a.json." the number ends at the next dot: "a.json.1234.56.new" gives 1234. A name
        // like "a.json.new" has no number there and stays.
        if (name.compare(0, start.size(), start) == 0 && entry.path().extension() == unfinished &&
            std::from_chars(&name[start.size()], name.data() + name.size(), writer).ec == std::errc() &&
            !isRunning(writer)) {
            fs::remove(entry.path(), error);
        }
    }
}

} // namespace common

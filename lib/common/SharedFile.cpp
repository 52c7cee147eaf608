#include "common/SharedFile.h"

#include "common/ScopedHandle.h"
#include "common/logging/Logger.h"
#include "platform/system/ChosenFile.h"
#include "platform/system/FileOwner.h"
#include "text/Text.h"
#include "windows.h"

namespace common {

namespace fs = std::filesystem;

namespace {

HANDLE open(const fs::path& path, DWORD access) {
    const auto name = text::toWide(path.string());
    const auto tryToOpen = [&] {
        return CreateFileW(name.c_str(), access, FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE,
                           nullptr, OPEN_ALWAYS, FILE_ATTRIBUTE_NORMAL | FILE_FLAG_OPEN_REPARSE_POINT,
                           nullptr);
    };
    const auto file = tryToOpen();
    if (file != INVALID_HANDLE_VALUE || !isForeign(path)) return file;
    return removeForeign(path) ? tryToOpen() : INVALID_HANDLE_VALUE;
}

} // namespace

bool appendToSharedFile(const fs::path& path, std::string_view text) {
    const ScopedHandle file(open(path, FILE_APPEND_DATA));
    return file.isValid() &&
           WriteFile(file.get(), text.data(), static_cast<DWORD>(text.size()), nullptr, nullptr);
}

HANDLE openPrivateFile(const fs::path& path) {
    while (removeForeign(path)) {
        const auto file = open(path, GENERIC_READ | GENERIC_WRITE);
        if (file == INVALID_HANDLE_VALUE) break;
        std::error_code ignored;
        if (!platform::isForeign(file, path)) {
            fs::permissions(path, fs::perms::owner_read | fs::perms::owner_write, ignored);
            return file;
        }
        // Somebody was quicker.
        CloseHandle(file);
    }
    return INVALID_HANDLE_VALUE;
}

int openOwnFile(const fs::path& path) {
    return platform::openOwnFile(path);
}

int openChosenFile(const fs::path& path) {
    return platform::openChosenFile(path);
}

std::optional<std::string> readOwnFile(const fs::path& path) {
    return platform::readOwnFile(path);
}

bool isForeign(const fs::path& path) {
    return platform::isForeign(path);
}

bool isOthers(const fs::path& path) {
    return platform::isOthers(path);
}

bool removeForeign(const fs::path& path) {
    std::error_code error;
    if (!isForeign(path)) return true;
    Logger logger("SharedFile");
    if (!platform::makeWay(path, error)) {
        logger.error("Another user has put %s there, and it can't be removed: %s", path.c_str(),
                     error.message().c_str());
    } else {
        logger.warning("Removed %s, which another user has put there", path.c_str());
    }
    return !error;
}

} // namespace common

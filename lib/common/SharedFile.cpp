#include "common/SharedFile.h"

#include "common/ScopedHandle.h"
#include "io.h"
#include "text/Text.h"
#include "windows.h"

namespace common {
namespace {

HANDLE open(const std::filesystem::path& path, DWORD access) {
    const auto name = text::toWide(path.string());
    const auto tryToOpen = [&] {
        return CreateFileW(name.c_str(), access, FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE,
                           nullptr, OPEN_ALWAYS, FILE_ATTRIBUTE_NORMAL | FILE_FLAG_OPEN_REPARSE_POINT,
                           nullptr);
    };
    const auto file = tryToOpen();
    std::error_code error;
    if (file != INVALID_HANDLE_VALUE || !std::filesystem::is_symlink(path, error)) return file;
    return DeleteFileW(name.c_str()) ? tryToOpen() : INVALID_HANDLE_VALUE;
}

} // namespace

int openSharedFile(const std::filesystem::path& path) {
    const auto file = open(path, GENERIC_READ | GENERIC_WRITE);
    return file == INVALID_HANDLE_VALUE ? -1 : _open_osfhandle(reinterpret_cast<std::intptr_t>(file), 0);
}

bool appendToSharedFile(const std::filesystem::path& path, std::string_view text) {
    const ScopedHandle file(open(path, FILE_APPEND_DATA));
    return file.isValid() &&
           WriteFile(file.get(), text.data(), static_cast<DWORD>(text.size()), nullptr, nullptr);
}

} // namespace common

#include "screen/runtime/Files.h"

#include "fileapi.h"
#include "text/Text.h"
#include "winbase.h"

namespace {

DWORD resultOf(BOOL isDone) {
    return isDone ? QDMSuccess : QDMMapWindowsError(GetLastError());
}

std::wstring nameOf(const std::filesystem::path& path) {
    return text::toWide(path.string());
}

} // namespace

bool QDMFileExists(const std::filesystem::path& path) {
    std::error_code ignored;
    return std::filesystem::exists(path, ignored);
}

bool QDMClearReadOnly(const std::filesystem::path& path) {
    std::error_code failure;
    std::filesystem::permissions(path, std::filesystem::perms::owner_write,
                                 std::filesystem::perm_options::add, failure);
    return !failure;
}

DWORD QDMCopyFile(const std::filesystem::path& source, const std::filesystem::path& target, bool replaces) {
    if (source.empty() || target.empty()) return QDMInvalidParameter;
    return resultOf(CopyFileW(nameOf(source).c_str(), nameOf(target).c_str(), !replaces));
}

DWORD QDMDeleteFile(const std::filesystem::path& path) {
    if (path.empty()) return QDMInvalidParameter;
    return resultOf(DeleteFileW(nameOf(path).c_str()));
}

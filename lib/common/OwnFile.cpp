#include "common/OwnFile.h"

#include <fstream>

#include "common/ScopedHandle.h"
#include "text/Text.h"

namespace common {
namespace {

// Asked of what is open: the name may stand for something else by now.
bool isOnlyThere(HANDLE file) {
    BY_HANDLE_FILE_INFORMATION about{};
    return GetFileInformationByHandle(file, &about) && about.nNumberOfLinks == 1 &&
           (about.dwFileAttributes & FILE_ATTRIBUTE_REPARSE_POINT) == 0;
}

} // namespace

HANDLE openOwnFile(const std::filesystem::path& path, DWORD access) {
    const auto name = text::toWide(path.string());
    ScopedHandle file;
    // Whoever puts a link there again and again keeps us from writing, which they can anyhow.
    for (int attempts = 3; attempts > 0; --attempts) {
        file.reset(CreateFileW(name.c_str(), access, FILE_SHARE_READ | FILE_SHARE_WRITE | FILE_SHARE_DELETE,
                               nullptr, OPEN_ALWAYS, FILE_FLAG_OPEN_REPARSE_POINT, nullptr));
        if (!file.isValid() || isOnlyThere(file.get())) return file.release();
        DeleteFileW(name.c_str());
    }
    return INVALID_HANDLE_VALUE;
}

bool appendToOwnFile(const std::filesystem::path& path, std::string_view text) {
    const ScopedHandle file(openOwnFile(path, FILE_APPEND_DATA));
    DWORD written = 0;
    return file.isValid() &&
           WriteFile(file.get(), text.data(), static_cast<DWORD>(text.size()), &written, nullptr);
}

std::string readOwnFile(const std::filesystem::path& path, std::uintmax_t mostBytes) {
    std::ifstream file(path, std::ios::binary);
    std::string content;
    // Its size may change meanwhile.
    for (char part[1 << 16]; file.read(part, sizeof(part)), file.gcount() > 0;) {
        content.append(part, static_cast<std::size_t>(file.gcount()));
        if (content.size() > mostBytes) return {};
    }
    return content;
}

} // namespace common

#include "system/FileVersion.h"

#include <array>
#include <cstdio>
#include <cwchar>
#include <vector>

#include "windows.h"
#include "winver.h"

namespace {

std::vector<BYTE> readVersionResource(const std::wstring& path) {
    std::vector<BYTE> resource(GetFileVersionInfoSizeW(path.c_str(), nullptr));
    const auto size = static_cast<DWORD>(resource.size());
    if (size == 0 || !GetFileVersionInfoW(path.c_str(), 0, size, resource.data())) return {};
    return resource;
}

// Null unless the resource has that, and in at least this size.
template <typename T>
const T* find(const std::vector<BYTE>& resource, const std::wstring& what, UINT& size) {
    void* value = nullptr;
    size = 0;
    if (resource.empty() || !VerQueryValueW(resource.data(), what.c_str(), &value, &size)) return nullptr;
    return static_cast<const T*>(value);
}

} // namespace

std::string getFileVersion(const std::wstring& path) {
    constexpr DWORD signature = 0xFEEF04BD;
    const auto resource = readVersionResource(path);
    UINT size = 0;
    const auto* const fixed = find<VS_FIXEDFILEINFO>(resource, L"\\", size);
    if (!fixed || size < sizeof(*fixed) || fixed->dwSignature != signature) return {};
    const auto parts = [](DWORD both) {
        return std::to_string(both >> 16) + '.' + std::to_string(both & 0xFFFF);
    };
    return parts(fixed->dwFileVersionMS) + '.' + parts(fixed->dwFileVersionLS);
}

bool isOlderVersion(const std::string& version, const std::string& other) {
    const auto toNumbers = [](const std::string& text) {
        std::array<unsigned, 4> numbers{};
        std::sscanf(text.c_str(), "%u.%u.%u.%u", &numbers[0], &numbers[1], &numbers[2], &numbers[3]);
        return numbers;
    };
    return toNumbers(version) < toNumbers(other);
}

std::wstring getFileDescription(const std::wstring& path) {
    const auto resource = readVersionResource(path);
    UINT size = 0;
    const auto* const translation = find<WORD>(resource, L"\\VarFileInfo\\Translation", size);
    if (!translation || size < 2 * sizeof(WORD)) return {};
    wchar_t name[64];
    std::swprintf(name, std::size(name), L"\\StringFileInfo\\%04x%04x\\FileDescription", translation[0],
                  translation[1]);
    const auto* const description = find<wchar_t>(resource, name, size);
    return description ? std::wstring(description, wcsnlen(description, size)) : std::wstring();
}

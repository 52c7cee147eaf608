#include <elf.h>

#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <vector>

#include "platform/system/Errors.h"
#include "text/Text.h"
#include "winerror.h"
#include "winver.h"

namespace {

constexpr std::size_t longestText = 64;

template <typename T>
bool read(std::ifstream& file, std::uint64_t place, T* target, std::size_t count = 1) {
    file.seekg(static_cast<std::streamoff>(place));
    return static_cast<bool>(
        file.read(reinterpret_cast<char*>(target), static_cast<std::streamsize>(count * sizeof(T))));
}

// Returns a version such as "5.11.0.2250", or nothing.
std::string readVersion(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    Elf64_Ehdr head{};
    if (!read(file, 0, &head) || std::memcmp(head.e_ident, ELFMAG, SELFMAG) != 0 ||
        head.e_shentsize != sizeof(Elf64_Shdr) || head.e_shstrndx >= head.e_shnum) {
        return {};
    }
    std::vector<Elf64_Shdr> sections(head.e_shnum);
    if (!read(file, head.e_shoff, sections.data(), sections.size())) return {};
    for (const auto& section : sections) {
        constexpr char wanted[] = ".version";
        char name[sizeof(wanted)], text[longestText + 1] = {};
        if (!read(file, sections[head.e_shstrndx].sh_offset + section.sh_name, name, sizeof(name)) ||
            std::memcmp(name, wanted, sizeof(wanted)) != 0)
            continue;
        if (section.sh_size <= longestText && read(file, section.sh_offset, text, section.sh_size))
            return text;
    }
    return {};
}

} // namespace

DWORD GetFileVersionInfoSizeW(LPCWSTR path, DWORD*) {
    const bool isThere = !readVersion(text::toUtf8(path)).empty();
    platform::succeeded(isThere ? ERROR_SUCCESS : ERROR_RESOURCE_NAME_NOT_FOUND);
    return isThere ? sizeof(VS_FIXEDFILEINFO) : 0;
}

BOOL GetFileVersionInfoW(LPCWSTR path, DWORD, DWORD size, void* data) {
    unsigned parts[4];
    if (size < sizeof(VS_FIXEDFILEINFO) || std::sscanf(readVersion(text::toUtf8(path)).c_str(), "%u.%u.%u.%u",
                                                       parts, parts + 1, parts + 2, parts + 3) != 4) {
        return platform::succeeded(ERROR_RESOURCE_NAME_NOT_FOUND);
    }
    constexpr DWORD signature = 0xFEEF04BD, structure = 0x10000;
    *static_cast<VS_FIXEDFILEINFO*>(data) = {signature, structure, parts[0] << 16 | (parts[1] & 0xFFFF),
                                             parts[2] << 16 | (parts[3] & 0xFFFF)};
    return platform::succeeded(ERROR_SUCCESS);
}

BOOL VerQueryValueW(const void* data, LPCWSTR what, void** value, UINT* size) {
    if (std::wstring_view(what) != L"\\") return platform::succeeded(ERROR_RESOURCE_NAME_NOT_FOUND);
    *value = const_cast<void*>(data);
    *size = sizeof(VS_FIXEDFILEINFO);
    return platform::succeeded(ERROR_SUCCESS);
}

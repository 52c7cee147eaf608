#include "common/RegKey.h"

namespace common::util {

std::optional<std::wstring> readText(HKEY key, const std::wstring& name, DWORD type) {
    std::wstring data(256, L'\0');
    DWORD found = REG_NONE;
    DWORD size = 0;
    LSTATUS status = ERROR_MORE_DATA;
    // A second turn follows when the value has grown meanwhile.
    while (status == ERROR_MORE_DATA) {
        size = static_cast<DWORD>(data.size() * sizeof(wchar_t));
        status =
            RegQueryValueExW(key, name.c_str(), nullptr, &found, reinterpret_cast<BYTE*>(data.data()), &size);
        if (status == ERROR_MORE_DATA) data.resize(size / sizeof(wchar_t) + 1);
    }
    if (status != ERROR_SUCCESS || found != type) return {};
    data.resize(size / sizeof(wchar_t));
    if (!data.empty() && data.back() == L'\0') data.pop_back();
    return data;
}

LSTATUS writeText(HKEY key, const std::wstring& name, const std::wstring& text) {
    return RegSetValueExW(key, name.c_str(), 0, REG_SZ, reinterpret_cast<const BYTE*>(text.c_str()),
                          static_cast<DWORD>((text.size() + 1) * sizeof(wchar_t)));
}

std::vector<RegValue> valuesOf(HKEY key) {
    constexpr DWORD longestName = 16383;
    std::vector<RegValue> values;
    std::wstring name(longestName + 1, L'\0');
    for (DWORD index = 0;; ++index) {
        auto length = static_cast<DWORD>(name.size());
        DWORD type = REG_NONE;
        const auto status = RegEnumValueW(key, index, name.data(), &length, nullptr, &type, nullptr, nullptr);
        if (status != ERROR_SUCCESS) return values;
        values.push_back({name.substr(0, length), type});
    }
}

} // namespace common::util

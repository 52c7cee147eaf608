#include "system/RegistryReaders.h"

#include "common/RegKey.h"
#include "common/logging/Logger.h"
#include "text/Text.h"

namespace {

bool open(HKEY root, const std::wstring& path, const std::wstring& name, common::util::RegKey& key) {
    const auto opened = RegOpenKeyExW(root, path.c_str(), 0, KEY_READ, key.receive());
    if (opened != ERROR_SUCCESS && opened != ERROR_FILE_NOT_FOUND) {
        common::Logger("GetRegistryKeyString")
            .error("Function 'RegOpenKeyEx' failed with sub-key '%s' and value '%s'.",
                   text::toUtf8(path).c_str(), name.empty() ? "(default)" : text::toUtf8(name).c_str());
    }
    return opened == ERROR_SUCCESS;
}

} // namespace

std::wstring GetRegistryKeyString(HKEY root, const std::wstring& path, const std::wstring& name) {
    common::util::RegKey key;
    return open(root, path, name, key) ? common::util::readText(key.get(), name).value_or(L"")
                                       : std::wstring();
}

DWORD getRegistryDword(const std::wstring& path, const std::wstring& name) {
    common::util::RegKey key;
    if (!open(HKEY_LOCAL_MACHINE, path, name, key)) return 0;
    DWORD value = 0, type = REG_NONE, size = sizeof(value);
    const auto status =
        RegQueryValueExW(key.get(), name.c_str(), nullptr, &type, reinterpret_cast<BYTE*>(&value), &size);
    return status == ERROR_SUCCESS && type == REG_DWORD && size == sizeof(value) ? value : 0;
}

std::vector<std::pair<std::wstring, std::wstring>> getRegistryValues(HKEY key) {
    std::vector<std::pair<std::wstring, std::wstring>> texts;
    for (const auto& [name, type] : common::util::valuesOf(key)) {
        if (type != REG_SZ && type != REG_EXPAND_SZ) continue;
        // The value may be deleted meanwhile.
        if (auto text = common::util::readText(key, name, type)) texts.emplace_back(name, std::move(*text));
    }
    return texts;
}

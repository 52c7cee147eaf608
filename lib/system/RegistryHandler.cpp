#include "system/RegistryHandler.h"

#include "common/RegKey.h"
#include "common/logging/Logger.h"
#include "text/Text.h"

namespace common {
namespace {

template <typename Work>
LSTATUS withKey(LPCWSTR subkey, REGSAM access, LPCWSTR name, const char* failure, Work work) {
    Logger logger("RegistryHandler");
    util::RegKey key;
    auto status = RegOpenKeyExW(HKEY_LOCAL_MACHINE, subkey, 0, access, key.receive());
    if (status != ERROR_SUCCESS) {
        logger.error("Cannot open registry key on path %s", text::toUtf8(subkey).c_str());
        return status;
    }
    status = work(key.get());
    const bool isMissing = status == ERROR_FILE_NOT_FOUND && access == KEY_QUERY_VALUE;
    if (status != ERROR_SUCCESS && !isMissing) logger.error("%s %s", failure, text::toUtf8(name).c_str());
    return status;
}

} // namespace

LSTATUS RegistryHandler::getValue(LPCWSTR subkey, LPCWSTR name, DWORD& value) {
    return withKey(
        subkey, KEY_QUERY_VALUE, name, "Cannot get value of registry key", [&](HKEY key) -> LSTATUS {
            DWORD type = 0, number = 0, size = sizeof(number);
            const auto status =
                RegQueryValueExW(key, name, nullptr, &type, reinterpret_cast<BYTE*>(&number), &size);
            if (status != ERROR_SUCCESS) return status;
            if (type != REG_DWORD) return ERROR_INVALID_DATA;
            value = number;
            return ERROR_SUCCESS;
        });
}

LSTATUS RegistryHandler::setValue(DWORD value, LPCWSTR subkey, LPCWSTR name) {
    return withKey(subkey, KEY_SET_VALUE, name, "Cannot set registry key with name", [&](HKEY key) {
        return RegSetValueExW(key, name, 0, REG_DWORD, reinterpret_cast<const BYTE*>(&value), sizeof(value));
    });
}

LSTATUS RegistryHandler::deleteValue(LPCWSTR subkey, LPCWSTR name) {
    return withKey(subkey, KEY_WRITE, name, "Cannot delete registry key with name",
                   [&](HKEY key) { return RegDeleteValueW(key, name); });
}

} // namespace common

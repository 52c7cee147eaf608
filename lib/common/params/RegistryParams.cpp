#include "common/params/RegistryParams.h"

#include <boost/assert.hpp>
#include <optional>

#include "aclapi.h"
#include "common/AccessList.h"
#include "common/RegKey.h"
#include "text/Text.h"

namespace common {
namespace {

constexpr REGSAM toQuery = KEY_QUERY_VALUE | KEY_WOW64_64KEY;
constexpr REGSAM toSet = KEY_SET_VALUE | KEY_WOW64_64KEY;

std::optional<std::string> readText(const std::wstring& keyPath, const std::string& name) {
    util::RegKey key;
    if (RegOpenKeyExW(HKEY_LOCAL_MACHINE, keyPath.c_str(), 0, toQuery, key.receive()) != ERROR_SUCCESS)
        return {};

    const auto text = util::readText(key.get(), text::toWide(name));
    return text ? std::optional(text::toUtf8(*text)) : std::nullopt;
}

// Opens a key for the system account and administrators only: with the agent's token, another user could
// speak to the servers as the agent. Each new key on the way gets its access list when it is made, since a
// user who has opened a key keeps that access.
LSTATUS openReserved(const std::wstring& path, REGSAM access, util::RegKey& key) {
    SECURITY_DESCRIPTOR descriptor{};
    for (const auto who : {WinLocalSystemSid, WinBuiltinAdministratorsSid}) {
        if (!allow(descriptor.Dacl, who, KEY_ALL_ACCESS)) return GetLastError();
    }
    const SECURITY_ATTRIBUTES attributes{sizeof(attributes), &descriptor, FALSE};
    auto end = path.find(L'\\', path.find(L'\\') + 1);
    LSTATUS status = ERROR_SUCCESS;
    do {
        if (end != path.npos) end = path.find(L'\\', end + 1);
        status =
            RegCreateKeyExW(HKEY_LOCAL_MACHINE, path.substr(0, end).c_str(), 0, nullptr,
                            REG_OPTION_NON_VOLATILE, access | WRITE_DAC, &attributes, key.receive(), nullptr);
    } while (status == ERROR_SUCCESS && end != path.npos);
    // An earlier version may have made the key, open to every user.
    return status != ERROR_SUCCESS
               ? status
               : SetSecurityInfo(key.get(), SE_REGISTRY_KEY,
                                 DACL_SECURITY_INFORMATION | PROTECTED_DACL_SECURITY_INFORMATION, nullptr,
                                 nullptr, &descriptor.Dacl, nullptr);
}

} // namespace

RegistryParams::RegistryParams(const std::string& keyPath, std::unique_ptr<ILogger> logger,
                               AccessLevel accessLevel)
    : _keyPath(text::toWide(keyPath)), _logger(std::move(logger)), _accessLevel(accessLevel) {}

std::string RegistryParams::getValue(const std::string& key, const std::string& defaultValue) const {
    return readText(_keyPath, key).value_or(defaultValue);
}

bool RegistryParams::hasValue(const std::string& key) const {
    return readText(_keyPath, key).has_value();
}

std::set<std::string> RegistryParams::keys() const {
    std::set<std::string> keys;
    util::RegKey key;
    if (RegOpenKeyExW(HKEY_LOCAL_MACHINE, _keyPath.c_str(), 0, toQuery, key.receive()) != ERROR_SUCCESS)
        return keys;

    for (const auto& [name, type] : util::valuesOf(key.get())) {
        if (type == REG_SZ) keys.insert(text::toUtf8(name));
    }
    return keys;
}

bool RegistryParams::setValue(const std::string& key, const std::string& value, bool) {
    if (_accessLevel != AccessLevel::ReadWrite) {
        _logger->warning("RegistryParams cannot modify registry value in read-only mode: %s", key.c_str());
        BOOST_ASSERT_MSG(false, "Registry value can't be modified in read-only mode");
        return false;
    }
    util::RegKey opened;
    auto status = openReserved(_keyPath, toSet, opened);
    if (status != ERROR_SUCCESS) {
        _logger->error("Failed to create/open registry key: %s, error: %u", text::toUtf8(_keyPath).c_str(),
                       status);
        return false;
    }
    status = util::writeText(opened.get(), text::toWide(key), text::toWide(value));
    if (status != ERROR_SUCCESS) {
        _logger->error("Failed to set registry value: %s, error: %u", key.c_str(), status);
        return false;
    }
    return true;
}

bool RegistryParams::removeValue(const std::string& key) {
    if (_accessLevel == AccessLevel::ReadOnly) {
        _logger->warning("RegistryParams cannot remove value from registry in read-only mode: %s",
                         key.c_str());
        BOOST_ASSERT_MSG(false, "Registry value can't be removed from registry in read-only mode");
        return false;
    }
    util::RegKey opened;
    auto status = RegOpenKeyExW(HKEY_LOCAL_MACHINE, _keyPath.c_str(), 0, toSet, opened.receive());
    if (status == ERROR_SUCCESS) status = RegDeleteValueW(opened.get(), text::toWide(key).c_str());
    return status == ERROR_SUCCESS || status == ERROR_FILE_NOT_FOUND;
}

} // namespace common

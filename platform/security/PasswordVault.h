#pragma once

#include <optional>
#include <string>

namespace platform {

// The sign-ins that PasswordPrivacyDll.dll knows, each under a key that only the helper has. Neither the key
// nor what it opens can be read from the machine's folder.
struct VaultEntry {
    std::wstring domain;
    std::wstring user;
    std::wstring password;
};

bool storeInVault(const std::wstring& key, const VaultEntry& entry);
std::optional<VaultEntry> findInVault(const std::wstring& key);

} // namespace platform

#pragma once

#include <optional>
#include <string>

namespace platform {

// The sign-ins that PasswordPrivacyDll.dll knows. Each has a key that only the helper knows. Keys and
// sign-ins can't be read from the machine's folder.
struct VaultEntry {
    std::wstring domain;
    std::wstring user;
    std::wstring password;
};

bool storeInVault(const std::wstring& key, const VaultEntry& entry);
std::optional<VaultEntry> findInVault(const std::wstring& key);

} // namespace platform

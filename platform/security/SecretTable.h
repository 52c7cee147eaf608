#pragma once

#include <string>

#include "platform/security/Sealing.h"

// The encrypted secrets of the accounts in the machine's database. Names ignore upper and lower case. All
// functions may throw database::Error.
namespace platform {

// Returns false when encryption has failed. An older secret with this name then stays.
bool storeSecret(const std::wstring& sid, const std::string& name, const Bytes& content);
std::optional<Bytes> findSecret(const std::wstring& sid, const std::string& name);
// Returns false when there was no such secret.
bool deleteSecret(const std::wstring& sid, const std::string& name);

} // namespace platform

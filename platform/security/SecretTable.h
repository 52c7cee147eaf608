#pragma once

#include <string>

#include "platform/security/Sealing.h"

// The secrets that the machine's database keeps for its accounts, sealed. Letter case of names is ignored.
// Everything here may throw a database::Error.
namespace platform {

// False when the content could not be sealed; an older one of the same name then stays.
bool storeSecret(const std::wstring& sid, const std::string& name, const Bytes& content);
std::optional<Bytes> findSecret(const std::wstring& sid, const std::string& name);
// False when there was none.
bool deleteSecret(const std::wstring& sid, const std::string& name);

} // namespace platform

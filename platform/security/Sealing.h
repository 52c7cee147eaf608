#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

using Bytes = std::vector<std::uint8_t>;

// Encrypts data for one account of this machine. The account's random key is created at its first use. It has
// a file of its own in the machine's folder, which only the host's user can read.
//
// The context describes the purpose of the data. It is not secret, but decryption needs the same one.
std::optional<Bytes> seal(const std::wstring& sid, std::string_view context, const Bytes& content);

// Returns nothing when the account, the machine or the context is another one, or when a byte has changed.
std::optional<Bytes> unseal(const std::wstring& sid, std::string_view context, const Bytes& sealed);

} // namespace platform

#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

using Bytes = std::vector<std::uint8_t>;

// Encrypts for one account of this machine. Its key is random, made when it is first needed, and lies in a
// file of its own in the machine's folder, which only the host's user can read.
//
// The context says what the content is for. It is no secret, but only the same one opens the result.
std::optional<Bytes> seal(const std::wstring& sid, std::string_view context, const Bytes& content);

// Nothing when another account, another machine or another context sealed it, or when a byte has changed.
std::optional<Bytes> unseal(const std::wstring& sid, std::string_view context, const Bytes& sealed);

} // namespace platform

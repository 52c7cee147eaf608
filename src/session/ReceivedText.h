#pragma once

#include <cstddef>
#include <string>

#include <flatbuffers/flatbuffers.h>

namespace solvane::service {

// Far more than a name or an id has.
inline constexpr std::size_t longestName = 200;

// The beginning of a text from the servers. A short message can refer to the same megabytes a thousand times,
// and each line of the chat would keep a copy.
std::string beginningOf(const flatbuffers::String* received, std::size_t longest = longestName);

} // namespace solvane::service

#pragma once

#include <cstddef>
#include <string>

#include <flatbuffers/flatbuffers.h>

namespace solvane::service {

// Far more than a name or an id has.
inline constexpr std::size_t longestName = 200;

// As much of a text of the service's as anybody needs. A short message can name one of megabytes a thousand
// times, and each line of the chat keeps its own.
std::string beginningOf(const flatbuffers::String* received, std::size_t longest = longestName);

} // namespace solvane::service

#pragma once

#include <cstdint>
#include <string>

namespace common::util {

// The size as people read it: "1000 B", "1.5 KB", "1.001 MB".
std::string formatByteSize(std::uint64_t bytes);

} // namespace common::util

#pragma once

#include <optional>
#include <string>

namespace interprocess::envelope {

// Wraps a message up for a message queue: {"data":{"id":"aB3","json":"...","$":"Message"}}
std::string wrap(const std::string& json);

// Returns nothing for a text that can't be read.
std::optional<std::string> open(const std::string& envelope);

// Whether the message fits into a frame once it is wrapped up.
bool fits(const std::string& json, const std::string& from, const std::string& to);

} // namespace interprocess::envelope

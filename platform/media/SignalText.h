#pragma once

#include <optional>
#include <string>

namespace platform::media {

// A message before the connection: {"type": "offer", "data": "..."}.
struct Signal {
    std::string type;
    std::string data;
};

std::optional<Signal> readSignal(const char* json);
std::string writeSignal(const Signal& signal);

} // namespace platform::media

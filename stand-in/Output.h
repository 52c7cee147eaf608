#pragma once

#include <cstdint>
#include <optional>
#include <string>

// Prints a line about a request or a message. It may contain data of a client, but no secrets.
struct Arrival {
    std::string what;                       // "GET", "link 3"
    std::string name;                       // a path, or the kind of a message
    std::optional<std::uint64_t> size = {}; // in bytes
    std::string note = {};                  // how it went
    std::string client = {};
};
void print(const Arrival& arrival);

#pragma once

#include <string>
#include <utility>
#include <vector>

#include "text/IgnoreCase.h"

namespace network {

// In the order of the message. A name can appear several times.
using HTTPHeaders = std::vector<std::pair<std::string, std::string>>;

// The value of the first header with this name, in upper or lower case. Empty when there is none.
inline std::string FindHeader(const HTTPHeaders& headers, const std::string& name) {
    for (const auto& [each, value] : headers) {
        if (common::equalsIgnoringCase(each, name)) return value;
    }
    return {};
}

// Whether the header is a secret between the client and one server.
inline bool IsCredential(const std::string& name) {
    for (const auto* const each : {"Authorization", "Cookie", "Proxy-Authorization"}) {
        if (common::equalsIgnoringCase(name, each)) return true;
    }
    return false;
}

// Removes the blanks at both ends.
inline std::string Trimmed(const std::string& text) {
    constexpr auto blanks = " \t\r\n\v\f";
    const auto start = text.find_first_not_of(blanks);
    if (start == std::string::npos) return {};
    return text.substr(start, text.find_last_not_of(blanks) + 1 - start);
}

} // namespace network

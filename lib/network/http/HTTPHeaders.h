#pragma once

#include <string>
#include <utility>
#include <vector>

#include "text/IgnoreCase.h"

namespace network {

// In their order, and as often as they came.
using HTTPHeaders = std::vector<std::pair<std::string, std::string>>;

// The first of that name, whatever the case, or an empty text.
inline std::string FindHeader(const HTTPHeaders& headers, const std::string& name) {
    for (const auto& [each, value] : headers) {
        if (common::equalsIgnoringCase(each, name)) return value;
    }
    return {};
}

// Whether only the server that it is meant for may read it.
inline bool IsCredential(const std::string& name) {
    for (const auto* const each : {"Authorization", "Cookie", "Proxy-Authorization"}) {
        if (common::equalsIgnoringCase(name, each)) return true;
    }
    return false;
}

// Of a part of a header: without the blanks around it.
inline std::string Trimmed(const std::string& text) {
    constexpr auto blanks = " \t\r\n\v\f";
    const auto start = text.find_first_not_of(blanks);
    if (start == std::string::npos) return {};
    return text.substr(start, text.find_last_not_of(blanks) + 1 - start);
}

} // namespace network

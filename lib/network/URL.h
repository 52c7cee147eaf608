#pragma once

#include <cstdint>
#include <iosfwd>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace network {

// The parts of an address. Escapes in path and fragment stay as they were written; the query is decoded.
struct URL {
    using Query = std::vector<std::pair<std::string, std::string>>;

    std::string scheme;
    std::string host;
    // 0 when none was given.
    std::uint32_t port = 0;
    std::string path;
    Query query;
    std::string fragment;

    // Scheme and host in lower case.
    void Normalize();
    void ApplyDefaultPort();
    // Not every number is one.
    bool HasValidPort() const { return port > 0 && port <= 0xFFFF; }
    // As a server wants it: with a slash at least.
    std::string RequestPath() const;
    std::string ToString() const;
    // Takes path, query and fragment from a text such as "/path?name=value#fragment".
    void SetTarget(const std::string& target);
};

// False when something is left over. What was read until then is in the record all the same. Don't ask it
// where a browser or Qt would go: they find other hosts in some texts.
bool ParseURL(const std::string& text, URL& url);
// False when a percent sign is not followed by a number. In a query, a plus is a blank.
bool URLDecode(std::string_view text, std::string& decoded, char plus = ' ');

// 80 or 443, or 0 for a scheme without one.
std::uint32_t DefaultPort(const std::string& scheme);

void WriteRequestTarget(std::ostream& out, const std::string& path, const URL::Query& query,
                        const std::string& fragment);

} // namespace network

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
    // 0 when the address has no port.
    std::uint32_t port = 0;
    std::string path;
    Query query;
    std::string fragment;

    // Changes scheme and host to lower case.
    void Normalize();
    void ApplyDefaultPort();
    // The record can hold numbers that are no port.
    bool HasValidPort() const { return port > 0 && port <= 0xFFFF; }
    // Path and query for the request. A path has at least a slash.
    std::string RequestPath() const;
    std::string ToString() const;
    // Takes path, query and fragment from a text such as "/path?name=value#fragment".
    void SetTarget(const std::string& target);
};

// Returns false when a part of the text can't be read. The record then has the parts before it. Don't use
// this to learn where a browser or Qt would go: they find other hosts in some texts.
bool ParseURL(const std::string& text, URL& url);
// Returns false when a percent sign is not followed by two hex digits. A plus in a query stands for a blank.
bool URLDecode(std::string_view text, std::string& decoded, char plus = ' ');

// Returns 80 or 443, or 0 for any other scheme.
std::uint32_t DefaultPort(const std::string& scheme);

void WriteRequestTarget(std::ostream& out, const std::string& path, const URL::Query& query,
                        const std::string& fragment);

} // namespace network

/*
 * Works out where a redirect leads and prepares the request for it. ResolveLocation() starts with
 * a copy of the old address and replaces only what the location names, so a relative location
 * keeps the server. Redirect() then compares the two addresses and removes credentials when the
 * server changes.
 */
#include "network/http/Redirect.h"

#include <algorithm>
#include <vector>

#include "network/http/AsyncHTTPRequest.h"
#include "text/IgnoreCase.h"
#include "text/Url.h"

namespace network {
namespace {

constexpr auto npos = std::string::npos;

// A server may send any characters, but the next request needs one line of plain ones.
std::string inPlainCharacters(const std::string& location) {
    std::string plain;
    for (const char c : location) {
        // A "%" passes unchanged, so characters that are already encoded are not encoded twice.
        if (c > ' ' && c < '\x7F') {
            plain += c;
        } else {
            plain += common::util::urlEncode({&c, 1});
        }
    }
    return plain;
}

// The scheme at the start of the text, in lower case. Empty when there is none.
std::string schemeOf(const std::string& location) {
    // A colon counts only before any "/", "?" or "#": "/a:b" has no scheme.
    const auto colon = location.find_first_of(":/?#");
    if (colon == npos || location[colon] != ':') return {};
    return common::toLowerAscii(location.substr(0, colon));
}

// Resolves "." and ".." in the path.
std::string resolveDots(const std::string& path) {
    std::vector<std::string> segments;
    // The path must begin with "/". "/a/b/../c" becomes "/a/c", "/a/b/.." becomes "/a/", and a
    // ".." above the root is dropped. The loop also runs when start equals the size, which keeps a
    // final "/".
    for (std::size_t start = 1; start <= path.size();) {
        const auto end = std::min(path.find('/', start), path.size());
        const auto segment = path.substr(start, end - start);
        const bool isDot = segment == ".", isParent = segment == "..";
        if (isParent && !segments.empty()) segments.pop_back();
        if (!isDot && !isParent) segments.push_back(segment);
        // A path that ends in "." or ".." names a folder.
        if ((isDot || isParent) && end == path.size()) segments.emplace_back();
        start = end + 1;
    }
    std::string resolved;
    for (const auto& segment : segments) resolved += '/' + segment;
    return resolved.empty() ? "/" : resolved;
}

} // namespace

std::optional<URL> ResolveLocation(const URL& from, const std::string& text) {
    auto location = inPlainCharacters(text);
    URL to = from;
    if (const auto scheme = schemeOf(location); !scheme.empty()) {
        if (DefaultPort(scheme) == 0) return std::nullopt;
        to.scheme = scheme;
        // Leaves "//host/path", the same form as a location without a scheme, so the next block
        // handles both.
        location.erase(0, scheme.size() + 1);
        if (location.compare(0, 2, "//") != 0) return std::nullopt;
    }
    if (location.compare(0, 2, "//") == 0) {
        const auto end = std::min(location.find_first_of("/?#", 2), location.size());
        URL server;
        // What stands before the path must be a host, not a part of the path.
        if (!ParseURL(location.substr(0, end), server) || !server.path.empty()) return std::nullopt;
        to.host = server.host;
        to.port = server.port;
        to.Normalize();
        to.ApplyDefaultPort();
        if (!to.HasValidPort()) return std::nullopt;
        location.erase(0, end);
        // Without this, "//host?x=1" would get the path of the old address below.
        if (location.empty() || location.front() != '/') location.insert(0, "/");
    }

    const auto path = from.RequestPath();
    // An empty location means the same address, as a lone fragment does, and keeps the old query
    // too.
    const char first = location.empty() ? '#' : location.front();
    if (first == '?' || first == '#') {
        location.insert(0, path);
    } else if (first != '/') {
        // Replaces what follows the last "/": from "/a/b", the location "c" leads to "/a/c".
        location.insert(0, path, 0, path.rfind('/') + 1);
    }
    to.SetTarget(location);
    if (first == '#') to.query = from.query;
    // Comes after the joining, since a ".." in the location may remove folders of the old path.
    to.path = resolveDots(to.path);
    return to;
}

void Redirect(AsyncHTTPRequest& request, const URL& from, const URL& to) {
    // Counts redirects within the same server too, as it comes before the return.
    --request.redirectsLeft;
    // A change of scheme or port alone also counts as another server.
    if (from.scheme == to.scheme && from.host == to.host && from.port == to.port) return;
    auto& headers = request.headers;
    headers.erase(std::remove_if(headers.begin(), headers.end(),
                                 [](const auto& header) { return IsCredential(header.first); }),
                  headers.end());
}

} // namespace network

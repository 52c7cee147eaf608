#pragma once

#include <ctime>
#include <optional>
#include <string>
#include <vector>

namespace network {

struct URL;

// The cookies of a process, known by their names alone. They are never written to disk.
class HTTPCookieStore final {
public:
    enum class Result { Unchanged, Added, Replaced, Removed };

    // A cookie of the client's own. Without a "Domain" it is sent to every host.
    Result SetCookie(const std::string& line);
    // A cookie from a server. It is sent to that host only, unless it names a domain that the host belongs
    // to.
    Result SetCookie(const std::string& line, const URL& from);
    Result RemoveCookie(const std::string& name);

    // The cookies for a request to this address, as "a=1; b=2". Empty when there are none.
    std::string GetCookieHeader(const URL& url) const;

private:
    struct Cookie {
        std::string name;
        std::string value;
        std::string domain;
        // Only for this host, and not for its subdomains.
        bool isForHost = false;
        std::string path;
        // Empty for a cookie that lasts until the process ends.
        std::optional<std::time_t> expiry;
        bool isSecure = false;

        bool isValid() const;
        bool MatchesURL(const URL& url) const;
    };

    static Cookie parse(const std::string& line);
    Result store(Cookie cookie);

    std::vector<Cookie> _cookies;
};

} // namespace network

#pragma once

#include <ctime>
#include <optional>
#include <string>
#include <vector>

namespace network {

struct URL;

// The cookies of a process, known by their names alone. Nothing is written to disk.
class HTTPCookieStore final {
public:
    enum class Result { Unchanged, Added, Replaced, Removed };

    // By hand: without a "Domain" it goes to every host.
    Result SetCookie(const std::string& line);
    // As it came from a server: only for its host, unless that names a domain it belongs to.
    Result SetCookie(const std::string& line, const URL& from);
    Result RemoveCookie(const std::string& name);

    // For a request to that address, "a=1; b=2"; empty when there are none.
    std::string GetCookieHeader(const URL& url) const;

private:
    struct Cookie {
        std::string name;
        std::string value;
        std::string domain;
        // Of that domain alone, not of those below it.
        bool isForHost = false;
        std::string path;
        // Nothing for as long as the process lives.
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

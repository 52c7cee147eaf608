#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace common::util {
class AsConsoleUser;
}

namespace network {

struct ProxyLogin {
    std::string user;
    std::string password;

    bool isComplete() const { return !user.empty() && !password.empty(); }
    bool operator==(const ProxyLogin& other) const {
        return user == other.user && password == other.password;
    }
};

// An HTTP proxy, as set in Windows or in the environment.
struct Proxy {
    std::string host;
    std::uint16_t port = 0;
    // The user whose settings name the proxy, when a Windows service has found them. Empty for the computer's
    // proxy.
    std::string user{};
    // The login that stands with the proxy in the settings.
    ProxyLogin login{};

    // "host:port", or "[fd77::2]:3131".
    std::string name() const;
    // Whether the proxy may get this user's logins. Any user can set a program of their own as their proxy,
    // and must not get the login of another user there.
    bool isFor(const common::util::AsConsoleUser& console) const;
};

// Proxies in the order in which they are tried. The next one is used when the one before refuses. An entry
// without a host stands for a direct connection, and so does an empty list.
using Proxies = std::vector<Proxy>;

} // namespace network

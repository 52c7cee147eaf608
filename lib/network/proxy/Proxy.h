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

// An HTTP proxy as somebody has set it.
struct Proxy {
    std::string host;
    std::uint16_t port = 0;
    // Whose settings name it, where a service has found them. Empty for the computer's.
    std::string user{};
    // That stands beside it there.
    ProxyLogin login{};

    // "host:port", or "[fd77::2]:3131".
    std::string name() const;
    // Whether it may get this user's logins. Anybody can set a proxy for themselves, which may be a program
    // of theirs.
    bool isFor(const common::util::AsConsoleUser& console) const;
};

// In their order: the next one is for when the one before it does not let us through. One without a host
// stands for the way without a proxy, and so does an empty list.
using Proxies = std::vector<Proxy>;

} // namespace network

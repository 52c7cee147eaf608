#pragma once

#include <string>

namespace common::util {

// Both empty when there is no proxy.
struct ProxyAddress {
    std::string host;
    std::string port;
};

// The proxy that the user has set for the system.
ProxyAddress getProxyAddress();

} // namespace common::util

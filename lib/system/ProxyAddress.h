#pragma once

#include <string>

namespace common::util {

// Both empty when there is no proxy.
struct ProxyAddress {
    std::string host;
    std::string port;
};

// Users may set a proxy for each kind of address, "http=one.example:80;https=two.example:443". Takes the one
// for secure addresses, as those of the servers are; empty when there is none.
std::string chooseProxy(std::string proxies);

// The proxy that the user has set for the system.
ProxyAddress getProxyAddress();

} // namespace common::util

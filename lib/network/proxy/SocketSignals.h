#pragma once

#include <boost/signals2/signal.hpp>

namespace network {

// The signals between the sockets of a factory and their owner.
struct SocketSignals {
    enum class ProxyAuthenticationMethod { None, Basic, Digest, NTLM };

    // Raised by a socket each time it sends a login to a proxy.
    boost::signals2::signal<void(ProxyAuthenticationMethod)> proxyAuthentication;
    // Closes all sockets.
    boost::signals2::signal<void()> closeSockets;
};

} // namespace network

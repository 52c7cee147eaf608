#pragma once

#include <boost/signals2/signal.hpp>

namespace network {

// What the sockets of a factory tell and hear together.
struct SocketSignals {
    enum class ProxyAuthenticationMethod { None, Basic, Digest, NTLM };

    // Raised by a socket each time it answers a proxy that wants to know who it is.
    boost::signals2::signal<void(ProxyAuthenticationMethod)> proxyAuthentication;
    // Closes them all.
    boost::signals2::signal<void()> closeSockets;
};

} // namespace network

#pragma once

#include <cstdint>
#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <thread>

#include <boost/asio/ip/tcp.hpp>

#include "network/proxy/Proxy.h"
#include "network/socket/AsyncTCPSocket.h"

namespace network {

// An HTTP proxy inside the process, between Qt and the network. It tries several addresses at once, where Qt
// would wait half a minute for each dead one. It keeps the passwords of the real proxies, which Qt would also
// send to a server that asks for one.
//
// Qt gets a login that is only valid at the relay's ports. A port answers 407 when the customer has to enter
// a password for a real proxy.
//
// The relay has a thread of its own. Its functions can be called from any thread.
class ProxyRelay {
public:
    // The connectivity has the passwords, and is told about hindrances.
    explicit ProxyRelay(std::shared_ptr<INetworkConnectivity> connectivity);
    ~ProxyRelay();

    static constexpr char host[] = "127.0.0.1";
    // Returns the same port each time. It stays open as long as the relay lives. 0 when the computer has no
    // free port: the next call tries again.
    std::uint16_t portTo(const Proxies& proxies);
    const ProxyLogin& login() const { return _login; }
    // The login in the form of the header "Proxy-Authorization".
    const std::string& authorization() const { return _authorization; }
    // The proxy whose password the relay asks for, from the realm of a 407 answer. Empty when the realm is
    // not the relay's: a server could ask, too.
    std::string askingProxy(const std::string& realm) const;

private:
    const ProxyLogin _login;
    const std::string _authorization;
    const SocketServices _services;
    std::mutex _mutex;
    std::map<std::string, std::uint16_t> _ports;
    std::list<boost::asio::ip::tcp::acceptor> _acceptors;
    std::thread _thread;
};

} // namespace network

#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <thread>

#include "network/proxy/Proxy.h"
#include "network/socket/AsyncTCPSocket.h"

namespace network {

// A port of this computer that is an HTTP proxy to Qt. Closed with the last copy.
struct Door {
    // 0 when the computer has none free now: nobody gets through, and the next attempt asks again.
    std::uint16_t port = 0;
    // What has gone on from there to the servers.
    std::shared_ptr<std::atomic<std::int64_t>> bytes;
    std::shared_ptr<void> acceptor;
};

// Connects Qt, which would wait half a minute for each dead address, and would give a proxy's password to
// whoever asks, also to a server behind the proxy. The login opens nothing but the relay's doors. They ask
// for another one, with 407, when the customer has to be asked.
//
// Has a thread of its own; any thread may call.
class ProxyRelay {
public:
    // Which has the passwords, and hears how the relay gets on.
    explicit ProxyRelay(std::shared_ptr<INetworkConnectivity> connectivity);
    ~ProxyRelay();

    static constexpr char host[] = "127.0.0.1";
    Door open(const Proxies& proxies) const;
    // The same one each time, open for as long as the relay.
    std::uint16_t doorTo(const Proxies& proxies);
    const ProxyLogin& login() const { return _login; }
    // The same, as the header "Proxy-Authorization" has it.
    const std::string& authorization() const { return _authorization; }
    // The proxy whose password a door asks for, from the realm of its question. Empty when that is no door's:
    // a server can ask, too.
    std::string askingProxy(const std::string& realm) const;

private:
    const ProxyLogin _login;
    const std::string _authorization;
    const SocketServices _services;
    std::mutex _mutex;
    std::map<std::string, Door> _doors;
    std::thread _thread;
};

} // namespace network

#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <utility>

#include "network/proxy/Passage.h"
#include "network/proxy/ProxyPasswords.h"
#include "network/socket/AsyncTCPSocket.h"

namespace network {

// Speaks to the HTTP proxies for those who can't be trusted with their passwords: Qt would give them to
// whoever asks, also to a server behind the proxy. They get a door on this computer instead, which is a proxy
// to them. Its login opens nothing else. It asks for another one, with 407, when the customer has to be
// asked.
//
// Has a thread of its own; any thread may call.
class ProxyRelay {
public:
    // Which has the passwords, and hears how the relay gets on.
    explicit ProxyRelay(std::shared_ptr<INetworkConnectivity> connectivity);
    ~ProxyRelay();

    static constexpr char host[] = "127.0.0.1";
    // The port there. With a passage, it is one that nobody else gets. 0 when the computer has none free now:
    // nobody gets through it, and the next attempt asks again.
    std::uint16_t doorTo(const std::string& proxyHost, std::uint16_t proxyPort,
                         const std::shared_ptr<Passage>& passage = nullptr);
    // Empty when no door is there.
    ProxyAddress proxyBehind(std::uint16_t door) const;
    const ProxyLogin& login() const { return _login; }
    // The same, as the header "Proxy-Authorization" has it.
    const std::string& authorization() const { return _authorization; }

private:
    struct Door;

    void accept(const std::shared_ptr<Door>& door) const;

    const ProxyLogin _login;
    const std::string _authorization;
    const SocketServices _services;
    mutable std::mutex _mutex;
    std::map<std::pair<std::string, std::shared_ptr<Passage>>, std::shared_ptr<Door>> _doors;
    std::thread _thread;
};

} // namespace network

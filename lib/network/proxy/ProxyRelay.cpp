#include "network/proxy/ProxyRelay.h"

#include "network/AsyncService.h"
#include "network/proxy/INetworkConnectivity.h"
#include "network/proxy/RelayedConnection.h"
#include "text/Base64.h"
#include "text/Random.h"

namespace network {
namespace {

using boost::asio::ip::tcp;

constexpr std::size_t secretLength = 32;

std::string toAuthorization(const ProxyLogin& login) {
    const auto text = login.user + ':' + login.password;
    return "Basic " + conversion::Base64Encode(text.data(), text.size());
}

void accept(tcp::acceptor& acceptor, const RelayedConnection::Rules& rules) {
    const auto connection = std::make_shared<RelayedConnection>(rules);
    acceptor.async_accept(connection->socket(), [=, &acceptor](const boost::system::error_code& error) {
        if (!error) connection->start();
        const auto next = [=, &acceptor] { accept(acceptor, rules); };
        // A failure can mean that too many files are open. Try again in a second.
        error ? rules.services.loop->PostDelayed(next, 1000) : next();
    });
}

} // namespace

ProxyRelay::ProxyRelay(std::shared_ptr<INetworkConnectivity> connectivity)
    : _login{"client", common::util::generateRandomString(secretLength)},
      _authorization(toAuthorization(_login)),
      _services{std::make_shared<AsyncService>(), nullptr, std::move(connectivity)},
      _thread([this] { _services.loop->IoContext().run(); }) {}

ProxyRelay::~ProxyRelay() {
    _services.loop->IoContext().stop();
    _thread.join();
    _acceptors.clear();
    // Operations under way hold the loop, and would never be destroyed.
    _services.loop->Abandon();
}

std::uint16_t ProxyRelay::portTo(const Proxies& proxies) {
    const std::lock_guard lock(_mutex);
    std::string names;
    for (const auto& proxy : proxies) {
        const auto& [user, password] = proxy.login;
        names += proxy.name() + ' ' + proxy.user + ' ' + user + ':' + password + '\n';
    }
    auto& port = _ports[names];
    if (port != 0) return port;

    auto& acceptor = _acceptors.emplace_back(_services.loop->IoContext());
    const tcp::endpoint anyPort(boost::asio::ip::address_v4::loopback(), 0);
    boost::system::error_code error;
    acceptor.open(anyPort.protocol(), error);
    if (!error) acceptor.bind(anyPort, error);
    if (!error) acceptor.listen(tcp::acceptor::max_listen_connections, error);
    if (error) {
        _acceptors.pop_back();
        _services.connectivity->SetHindrance(Hindrance::Proxy);
        return 0;
    }
    port = acceptor.local_endpoint().port();
    accept(acceptor, {_services, _authorization, _login.password, proxies});
    return port;
}

std::string ProxyRelay::askingProxy(const std::string& realm) const {
    const bool isDoors = realm.compare(0, secretLength, _login.password) == 0;
    return isDoors ? realm.substr(secretLength) : std::string();
}

} // namespace network

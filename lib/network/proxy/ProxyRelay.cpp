#include "network/proxy/ProxyRelay.h"

#include <boost/asio/post.hpp>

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

void accept(const std::weak_ptr<tcp::acceptor>& weak, const RelayedConnection::Rules& rules) {
    const auto acceptor = weak.lock();
    if (!acceptor) return;
    const auto connection = std::make_shared<RelayedConnection>(rules);
    acceptor->async_accept(connection->socket(), [=](const boost::system::error_code& error) {
        if (!error) connection->start();
        // A failure can mean that too many files are open. Try again in a second.
        error ? rules.services.loop->PostDelayed([=] { accept(weak, rules); }, 1000) : accept(weak, rules);
    });
}

} // namespace

ProxyRelay::ProxyRelay(std::shared_ptr<INetworkConnectivity> connectivity)
    : _login{"client", common::util::generateRandomString(secretLength)},
      _authorization(toAuthorization(_login)),
      _services{std::make_shared<AsyncService>("ProxyRelay"), nullptr, std::move(connectivity)},
      _thread([this] { _services.loop->IoContext().run(); }) {}

ProxyRelay::~ProxyRelay() {
    _services.loop->IoContext().stop();
    _thread.join();
    _ports.clear();
    // Operations under way hold the loop, and would never be destroyed.
    _services.loop->Abandon();
}

RelayPort ProxyRelay::open(const Proxies& proxies) const {
    const auto& loop = _services.loop;
    const tcp::endpoint anyPort(boost::asio::ip::address_v4::loopback(), 0);
    // The acceptor may only be destroyed on the loop's thread.
    const std::shared_ptr<tcp::acceptor> acceptor(
        new tcp::acceptor(loop->IoContext()), [loop](tcp::acceptor* ended) {
            boost::asio::post(loop->IoContext(), [owned = std::unique_ptr<tcp::acceptor>(ended)] {});
        });
    boost::system::error_code error;
    acceptor->open(anyPort.protocol(), error);
    if (!error) acceptor->bind(anyPort, error);
    if (!error) acceptor->listen(tcp::acceptor::max_listen_connections, error);
    if (error) {
        _services.connectivity->SetHindrance(Hindrance::Proxy);
        return {};
    }
    const auto bytes = std::make_shared<std::atomic<std::int64_t>>(0);
    accept(acceptor, {_services, _authorization, _login.password, proxies, bytes});
    return {acceptor->local_endpoint().port(), bytes, acceptor};
}

std::uint16_t ProxyRelay::portTo(const Proxies& proxies) {
    const std::lock_guard lock(_mutex);
    std::string names;
    for (const auto& proxy : proxies) {
        const auto& [user, password] = proxy.login;
        names += proxy.name() + ' ' + proxy.user + ' ' + user + ':' + password + '\n';
    }
    auto& relayPort = _ports[names];
    if (relayPort.port == 0) relayPort = open(proxies);
    return relayPort.port;
}

std::string ProxyRelay::askingProxy(const std::string& realm) const {
    const bool isDoors = realm.compare(0, secretLength, _login.password) == 0;
    return isDoors ? realm.substr(secretLength) : std::string();
}

} // namespace network

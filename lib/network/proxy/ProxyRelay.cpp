#include "network/proxy/ProxyRelay.h"

#include <deque>

#include "network/AsyncService.h"
#include "network/proxy/INetworkConnectivity.h"
#include "network/proxy/ProxyVisit.h"
#include "text/Base64.h"
#include "text/Random.h"

namespace network {
namespace {

using boost::asio::ip::tcp;

constexpr std::size_t secretLength = 32;
// Any program of this computer can come to a door and say nothing.
constexpr std::size_t mostStrangers = 64;

std::string toAuthorization(const ProxyLogin& login) {
    const auto text = login.user + ':' + login.password;
    return "Basic " + conversion::Base64Encode(text.data(), text.size());
}

} // namespace

struct ProxyRelay::Door {
    tcp::acceptor acceptor;
    const ProxyAddress proxy;
    const std::shared_ptr<Passage> passage;
    // The latest ones. Who belongs to us has spoken long before it is the oldest.
    std::deque<std::weak_ptr<ProxyVisit>> visits{};
};

ProxyRelay::ProxyRelay(std::shared_ptr<INetworkConnectivity> connectivity)
    : _login{"client", common::util::generateRandomString(secretLength)},
      _authorization(toAuthorization(_login)),
      _services{std::make_shared<AsyncService>("ProxyRelay"), nullptr, std::move(connectivity)},
      _thread([this] { _services.loop->IoContext().run(); }) {}

ProxyRelay::~ProxyRelay() {
    _services.loop->IoContext().stop();
    _thread.join();
    _doors.clear();
    // What is under way holds on to the loop.
    _services.loop->Abandon();
}

std::uint16_t ProxyRelay::doorTo(const std::string& proxyHost, std::uint16_t proxyPort,
                                 const std::shared_ptr<Passage>& passage) {
    const std::lock_guard lock(_mutex);
    const std::pair key(nameOfProxy(proxyHost, proxyPort), passage);
    auto found = _doors.find(key);
    if (found == _doors.end()) {
        tcp::acceptor acceptor(_services.loop->IoContext());
        const tcp::endpoint anyPort(boost::asio::ip::address_v4::loopback(), 0);
        boost::system::error_code error;
        acceptor.open(anyPort.protocol(), error);
        if (!error) acceptor.bind(anyPort, error);
        if (!error) acceptor.listen(tcp::acceptor::max_listen_connections, error);
        if (error) {
            _services.connectivity->SetHindrance(Hindrance::Proxy);
            return 0;
        }
        const auto door = std::make_shared<Door>(Door{std::move(acceptor), {proxyHost, proxyPort}, passage});
        found = _doors.emplace(key, door).first;
        accept(door);
    }
    return found->second->acceptor.local_endpoint().port();
}

ProxyAddress ProxyRelay::proxyBehind(std::uint16_t port) const {
    const std::lock_guard lock(_mutex);
    for (const auto& [key, door] : _doors) {
        if (door->acceptor.local_endpoint().port() == port) return door->proxy;
    }
    return {};
}

void ProxyRelay::accept(const std::shared_ptr<Door>& door) const {
    const auto visit = std::make_shared<ProxyVisit>(_services, _authorization, door->proxy, door->passage);
    door->acceptor.async_accept(visit->socket(), [=](const boost::system::error_code& error) {
        if (!error) {
            visit->start();
            door->visits.push_back(visit);
        }
        if (door->visits.size() > mostStrangers) {
            if (const auto oldest = door->visits.front().lock()) oldest->dismissStranger();
            door->visits.pop_front();
        }
        // There may be too many open files for a while.
        error ? _services.loop->PostDelayed([=] { accept(door); }, 1000) : accept(door);
    });
}

} // namespace network

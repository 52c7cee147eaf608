#include "network/socket/Connector.h"

#include <algorithm>

#include "network/socket/HostResolver.h"
#include "network/socket/SocketStream.h"

namespace network {
namespace {

using Error = boost::system::error_code;
using ErrorCode = ITCPSocket::ErrorCode;

constexpr auto addressLead = std::chrono::milliseconds(250);
// The next proxy is only tried early when the first one is down, not when it is slow.
constexpr auto placeLead = std::chrono::seconds(2);

} // namespace

Connector::Connector(boost::asio::io_context& loop, std::chrono::milliseconds limit, bool keepAlive,
                     std::vector<Place> places, Completion completion)
    : _loop(loop),
      _limit(limit),
      _keepAlive(keepAlive),
      _places(std::move(places)),
      _completion(std::move(completion)),
      _lead(loop) {}

void Connector::goOn() {
    if (!_completion) return;
    if (!_candidates.empty()) {
        connect(takeNext());
    } else if (_nextPlace < _places.size()) {
        lookUp(_nextPlace++);
    } else {
        if (_underWay == 0) finish(_wasV6 ? ErrorCode::TcpConnectFailed : ErrorCode::HostLookupFailed);
        return;
    }
    _lead.expires_after(_candidates.empty() ? placeLead : addressLead);
    _lead.async_wait([self = shared_from_this()](const Error& error) {
        if (!error) self->goOn();
    });
}

void Connector::lookUp(std::size_t place) {
    ++_underWay;
    const auto& [host, port] = _places[place];
    HostResolver(_loop).Lookup(host, port, _limit,
                               [self = shared_from_this(), place](const Error&, const auto& endpoints) {
                                   --self->_underWay;
                                   for (const auto& endpoint : endpoints)
                                       self->_candidates.push_back({endpoint, place});
                                   self->goOn();
                               });
}

// Tries IPv6 and IPv4 addresses in turn.
Connector::Candidate Connector::takeNext() {
    auto next = std::find_if(_candidates.begin(), _candidates.end(), [this](const Candidate& candidate) {
        return candidate.endpoint.address().is_v6() != _wasV6;
    });
    if (next == _candidates.end()) next = _candidates.begin();
    const auto candidate = *next;
    _candidates.erase(next);
    _wasV6 = candidate.endpoint.address().is_v6();
    return candidate;
}

void Connector::connect(const Candidate& candidate) {
    ++_underWay;
    const auto& endpoint = candidate.endpoint;
    const auto name = endpoint.address().to_string() + ':' + std::to_string(endpoint.port());
    const auto stream = _streams.emplace_back(std::make_shared<SocketStream>(_loop, _limit));
    _logger.debug("Opening socket to %s", name.c_str());
    // A connection works without these options too.
    const auto warn = [this](const Error& error, const char* failure) {
        if (error) _logger.warning("%s; reason: %s", failure, ErrorReason(error).c_str());
    };
    auto& socket = stream->socket();
    Error error;
    socket.open(endpoint.protocol(), error);
    warn(error, "Failed to open socket");
    socket.set_option(boost::asio::ip::tcp::no_delay(true), error);
    warn(error, "Failed to set socket option TCP_NODELAY");
    socket.set_option(boost::asio::socket_base::keep_alive(_keepAlive), error);
    warn(error, "Failed to set TCP socket keep-alive");
    _logger.debug("Connecting to %s", name.c_str());
    stream->connect(endpoint, [self = shared_from_this(), stream, name, place = candidate.place](
                                  const Error& failure, std::size_t) {
        --self->_underWay;
        if (!self->_completion) return;
        if (!failure) return self->finish(ErrorCode::NoError, stream, place);
        self->_logger.error("TCP connection failed when connecting to <%s>; reason: %s", name.c_str(),
                            ErrorReason(failure).c_str());
        self->goOn();
    });
}

void Connector::finish(ErrorCode code, const std::shared_ptr<SocketStream>& stream, std::size_t place) {
    _lead.cancel();
    for (const auto& other : std::exchange(_streams, {})) {
        if (other != stream) other->cut();
    }
    if (const auto done = std::exchange(_completion, nullptr)) done(code, stream, place);
}

} // namespace network

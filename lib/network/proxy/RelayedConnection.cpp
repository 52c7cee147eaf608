#include "network/proxy/RelayedConnection.h"

#include <cstdlib>
#include <sstream>
#include <utility>

#include <boost/algorithm/string/classification.hpp>
#include <boost/algorithm/string/trim.hpp>
#include <boost/asio/write.hpp>

#include "network/AsyncService.h"
#include "text/IgnoreCase.h"

namespace network {
namespace {

using boost::asio::ip::tcp;
using Error = SocketStream::Error;

constexpr std::size_t longestHead = 16 * 1024;
constexpr auto greetingLimit = std::chrono::seconds(15);
// The client gives up after 10 s. It must get the reason of a failure before that.
constexpr std::int64_t connectingLimitMs = 8000;

bool hasHeader(std::istream& lines, const std::string& header) {
    for (std::string line; std::getline(lines, line);) {
        if (common::equalsIgnoringCase(line.substr(0, line.find(':')), header.substr(0, header.find(':'))))
            return line == header + '\r';
    }
    return false;
}

} // namespace

RelayedConnection::RelayedConnection(const Rules& rules)
    : _rules(rules),
      _client(std::make_shared<SocketStream>(rules.services.loop->IoContext(), greetingLimit)),
      _server(AsyncTCPSocket::create(rules.services)) {
    _server->SetTimeout(connectingLimitMs);
}

void RelayedConnection::start() {
    Error ignored;
    socket().set_option(tcp::no_delay(true), ignored);
    readRequest();
}

void RelayedConnection::readRequest() {
    const auto known = _text.size();
    _text.resize(longestHead);
    _client->readSome(&_text[known], longestHead - known,
                      [self = shared_from_this(), known](const Error& error, std::size_t size) {
                          self->_text.resize(known + size);
                          const auto end = self->_text.find("\r\n\r\n");
                          if (end != std::string::npos) return self->openServer(end);
                          error || self->_text.size() == longestHead ? self->end() : self->readRequest();
                      });
}

void RelayedConnection::openServer(std::size_t headSize) {
    std::istringstream head(std::exchange(_text, {}).substr(0, headSize) + "\r\n");
    std::string method, target;
    head >> method >> target;
    // Any program of this computer can connect to the port.
    if (!hasHeader(head, "Proxy-Authorization: " + _rules.authorization))
        return answer("407 Who is it?\r\nProxy-Authenticate: Basic realm=\"client\"",
                      &RelayedConnection::readRequest);
    const auto colon = target.rfind(':');
    const auto port = colon == target.npos ? 0 : std::strtoul(&target[colon + 1], nullptr, 10);
    if (method != "CONNECT" || port == 0 || port > 0xFFFF)
        return answer("400 What?", &RelayedConnection::end);
    const auto host = boost::trim_copy_if(target.substr(0, colon), boost::is_any_of("[]"));
    _server->Connect(host, static_cast<std::uint16_t>(port), false, _rules.proxies,
                     [self = shared_from_this()](ITCPSocket::ErrorCode code) { self->onConnected(code); });
}

// Each failure has the status that Qt turns into the matching error.
void RelayedConnection::onConnected(ITCPSocket::ErrorCode code) {
    using Code = ITCPSocket::ErrorCode;
    if (code == Code::NoError) return answer("200 There", &RelayedConnection::relay);
    if (code == Code::ProxyAuthRequired) {
        return answer("407 Ask the customer\r\nProxy-Authenticate: Basic realm=\"" + _rules.secret +
                          _server->askingProxy() + '"',
                      &RelayedConnection::end);
    }
    if (!_rules.proxies.empty()) return answer("502 The proxy does not", &RelayedConnection::end);
    answer(code == Code::HostLookupFailed ? "404 Nobody knows it" : "503 Nobody there",
           &RelayedConnection::end);
}

void RelayedConnection::answer(const std::string& status, void (RelayedConnection::*next)()) {
    _text = "HTTP/1.1 " + status + (next == &RelayedConnection::relay ? "" : "\r\nContent-Length: 0") +
            "\r\n\r\n";
    _client->write(_text.data(), _text.size(),
                   [self = shared_from_this(), next](const Error& error, std::size_t) {
                       self->_text.clear();
                       error ? self->end() : (self.get()->*next)();
                   });
}

void RelayedConnection::relay() {
    const auto server = _server->stream();
    if (!server) return end();
    pass(_client, server, _toServer);
    pass(server, _client, _toClient);
}

void RelayedConnection::pass(const Stream& from, const Stream& to, Buffer& buffer) {
    from->awaitSome(buffer.data(), buffer.size(),
                    [=, self = shared_from_this(), &buffer](const Error& error, std::size_t size) {
                        if (error) return self->onEnd(from);
                        // No time limit: a slow receiver must slow the sender down.
                        boost::asio::async_write(to->socket(), boost::asio::buffer(buffer.data(), size),
                                                 [=, &buffer](const Error& failure, std::size_t) {
                                                     failure ? self->end() : self->pass(from, to, buffer);
                                                 });
                    });
}

// After the server's end, the client may still read the last bytes.
void RelayedConnection::onEnd(const Stream& from) {
    Error ignored;
    from == _client ? end() : static_cast<void>(socket().shutdown(tcp::socket::shutdown_send, ignored));
}

void RelayedConnection::end() {
    _client->cut();
    if (const auto server = _server->stream()) server->cut();
}

} // namespace network

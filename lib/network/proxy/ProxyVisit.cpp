#include "network/proxy/ProxyVisit.h"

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
// So that the visitor, who gives up after 10 s, hears before that what is in the way.
constexpr std::int64_t connectingLimitMs = 8000;

bool hasHeader(std::istream& lines, const std::string& header) {
    for (std::string line; std::getline(lines, line);) {
        if (common::equalsIgnoringCase(line.substr(0, line.find(':')), header.substr(0, header.find(':'))))
            return line == header + '\r';
    }
    return false;
}

} // namespace

ProxyVisit::ProxyVisit(const Rules& rules)
    : _rules(rules),
      _visitor(std::make_shared<SocketStream>(rules.services.loop->IoContext(), greetingLimit)),
      _server(AsyncTCPSocket::create(rules.services)) {
    _server->SetTimeout(connectingLimitMs);
}

void ProxyVisit::start() {
    Error ignored;
    socket().set_option(tcp::no_delay(true), ignored);
    listen();
}

void ProxyVisit::listen() {
    const auto known = _text.size();
    _text.resize(longestHead);
    _visitor->readSome(&_text[known], longestHead - known,
                       [self = shared_from_this(), known](const Error& error, std::size_t size) {
                           self->_text.resize(known + size);
                           const auto end = self->_text.find("\r\n\r\n");
                           if (end != std::string::npos) return self->examine(end);
                           error || self->_text.size() == longestHead ? self->end() : self->listen();
                       });
}

void ProxyVisit::examine(std::size_t headSize) {
    std::istringstream head(std::exchange(_text, {}).substr(0, headSize) + "\r\n");
    std::string method, target;
    head >> method >> target;
    // Other programs of this computer can knock, too.
    if (!hasHeader(head, "Proxy-Authorization: " + _rules.authorization))
        return say("407 Who is it?\r\nProxy-Authenticate: Basic realm=\"client\"", &ProxyVisit::listen);
    const auto colon = target.rfind(':');
    const auto port = colon == target.npos ? 0 : std::strtoul(&target[colon + 1], nullptr, 10);
    if (method != "CONNECT" || port == 0 || port > 0xFFFF) return say("400 What?", &ProxyVisit::end);
    const auto host = boost::trim_copy_if(target.substr(0, colon), boost::is_any_of("[]"));
    _server->Connect(host, static_cast<std::uint16_t>(port), false, _rules.proxies,
                     [self = shared_from_this()](ITCPSocket::ErrorCode code) { self->onConnected(code); });
}

// In the words by which Qt knows each failure.
void ProxyVisit::onConnected(ITCPSocket::ErrorCode code) {
    using Code = ITCPSocket::ErrorCode;
    if (code == Code::NoError) return say("200 There", &ProxyVisit::converse);
    if (code == Code::ProxyAuthRequired) {
        return say("407 Ask the customer\r\nProxy-Authenticate: Basic realm=\"" + _rules.secret +
                       _server->askingProxy() + '"',
                   &ProxyVisit::end);
    }
    if (!_rules.proxies.empty()) return say("502 The proxy does not", &ProxyVisit::end);
    say(code == Code::HostLookupFailed ? "404 Nobody knows it" : "503 Nobody there", &ProxyVisit::end);
}

void ProxyVisit::say(const std::string& status, void (ProxyVisit::*next)()) {
    _text =
        "HTTP/1.1 " + status + (next == &ProxyVisit::converse ? "" : "\r\nContent-Length: 0") + "\r\n\r\n";
    _visitor->write(_text.data(), _text.size(),
                    [self = shared_from_this(), next](const Error& error, std::size_t) {
                        self->_text.clear();
                        error ? self->end() : (self.get()->*next)();
                    });
}

void ProxyVisit::converse() {
    const auto server = _server->stream();
    if (!server) return end();
    pass(_visitor, server, _toServer);
    pass(server, _visitor, _toVisitor);
}

void ProxyVisit::pass(const Stream& from, const Stream& to, Buffer& buffer) {
    from->awaitSome(buffer.data(), buffer.size(),
                    [=, self = shared_from_this(), &buffer](const Error& error, std::size_t size) {
                        if (error) return self->onSilence(from);
                        // However long it takes: who reads slowly slows the sender down.
                        boost::asio::async_write(to->socket(), boost::asio::buffer(buffer.data(), size),
                                                 [=, &buffer](const Error& failure, std::size_t) {
                                                     if (from == self->_visitor)
                                                         *self->_rules.bytesToServers += size;
                                                     failure ? self->end() : self->pass(from, to, buffer);
                                                 });
                    });
}

// The visitor may still read what the server has said last.
void ProxyVisit::onSilence(const Stream& from) {
    Error ignored;
    from == _visitor ? end() : static_cast<void>(socket().shutdown(tcp::socket::shutdown_send, ignored));
}

void ProxyVisit::end() {
    _visitor->cut();
    if (const auto server = _server->stream()) server->cut();
}

} // namespace network

#include "network/http/HTTPExchange.h"

#include <boost/asio/error.hpp>

#include "network/http/AsyncHTTPRequest.h"
#include "network/http/AsyncHTTPRequestData.h"
#include "network/http/HTTPCookieStore.h"
#include "network/socket/SocketStream.h"

namespace network {
namespace {

// A small body is sent together with the head. A large one would cost a copy.
constexpr std::size_t smallBody = 16 * 1024;
// After a file, a server may need some time for its answer.
constexpr auto longestPause = std::chrono::minutes(5);

} // namespace

HTTPExchange::HTTPExchange(std::shared_ptr<SocketStream> stream, URL url,
                           std::shared_ptr<const AsyncHTTPRequest> request,
                           std::shared_ptr<HTTPCookieStore> cookies, Use use, Done done)
    : _stream(std::move(stream)),
      _url(std::move(url)),
      _request(std::move(request)),
      _cookies(std::move(cookies)),
      _use(use),
      _done(std::move(done)),
      _answer(_url, _request->effectiveMethod()) {}

void HTTPExchange::start(bool keepAlive) {
    if (_request->readBody) _stream->setLimit(longestPause);
    _head = AsyncHTTPRequestData(_url).WriteRequestHead(keepAlive, *_request, *_cookies);
    const auto& body = _request->body;
    if (body.size() <= smallBody)
        _head.append(body.begin(), body.end());
    else
        _largeBody = {reinterpret_cast<const char*>(body.data()), body.size()};
    send(_head);
}

void HTTPExchange::send(std::string_view piece) {
    if (piece.empty()) return receive();
    _stream->write(piece.data(), piece.size(), [self = shared_from_this()](const Error& error, auto) {
        // A server may refuse a file, and close the connection, before it has the whole.
        if (error) return self->receive();
        self->send(self->_request->readBody ? self->_request->readBody()
                                            : std::exchange(self->_largeBody, {}));
    });
}

// A server may close an idle connection at the moment when the next request is sent. The request then failed
// unseen, and can be sent again.
bool HTTPExchange::isSeen(const Error& error) const {
    return _use == Use::First || _answer.hasBegun() || error == boost::asio::error::timed_out ||
           error == boost::asio::error::operation_aborted;
}

void HTTPExchange::receive() {
    const auto room = _answer.room();
    _stream->readSome(room.data, room.size,
                      [self = shared_from_this()](const Error& error, std::size_t size) {
                          if (error && !self->isSeen(error)) {
                              Result result;
                              result.isUnseen = true;
                              return self->_done(std::move(result));
                          }
                          error ? self->_answer.end(error) : self->_answer.commit(size);
                          self->_answer.isDone() ? self->finish() : self->receive();
                      });
}

void HTTPExchange::finish() {
    Result result;
    result.status = _answer.status();
    for (const auto& [name, value] : _answer.headers()) {
        if (common::equalsIgnoringCase(name, "Set-Cookie")) _cookies->SetCookie(value, _url);
    }
    result.isOpen = !_answer.ShouldCloseConnection();
    if (auto rest = _answer.takeRest(); !rest.empty()) {
        // Bytes after the answer are only valid when another protocol begins.
        result.isOpen = result.isOpen && _answer.isHandedOver();
        _stream->unread(std::move(rest));
    }
    result.response = _answer.takeResponse();
    _done(std::move(result));
}

} // namespace network

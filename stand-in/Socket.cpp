#include "Socket.h"

#include <boost/beast/core/buffers_to_string.hpp>

Socket::Socket(std::shared_ptr<ClientStream> stream)
    : _stream(std::move(stream)), _socket(*_stream), _sentOne(_stream->get_executor()) {}

void Socket::accept(const Request::Header& upgrade, Yield yield,
                    std::chrono::steady_clock::duration longestSilence) {
    _stream->becomeLink();
    _socket.read_message_max(64 << 20);
    _socket.auto_fragment(false);
    _socket.set_option(websocket::stream_base::timeout{std::chrono::seconds(30), longestSilence, false});
    _socket.async_accept(upgrade, yield);
}

std::optional<Socket::Message> Socket::receive(Yield yield) {
    beast::flat_buffer received;
    beast::error_code error;
    _socket.async_read(received, yield[error]);
    if (!error) return Message{beast::buffers_to_string(received.data()), _socket.got_binary()};
    // A client that has sent a goodbye may close before it gets the answer.
    _ending = error == websocket::error::closed || _socket.reason()
                  ? "closed, " + std::to_string(static_cast<unsigned>(_socket.reason().code))
                  : "lost: " + error.message();
    return std::nullopt;
}

void Socket::waitForQueue(std::size_t longest, Yield yield) {
    while (_outgoing.size() > longest) _sentOne.wait(yield);
}

void Socket::send(Message message) {
    _outgoing.push_back(std::move(message));
    if (_isSending) return;
    _isSending = true;
    net::spawn(_stream->get_executor(), [self = shared_from_this()](Yield yield) { self->sendAll(yield); });
}

void Socket::sendAll(Yield yield) {
    beast::error_code error;
    while (!_outgoing.empty()) {
        _socket.binary(_outgoing.front().isBinary);
        _socket.async_write(net::buffer(_outgoing.front().data), yield[error]);
        _outgoing.pop_front();
        if (error) _outgoing.clear();
        _sentOne.release();
    }
    _isSending = false;
}

void Socket::close() {
    if (_isClosing) return;
    _isClosing = true;
    _socket.async_close(websocket::close_code::going_away, [self = shared_from_this()](beast::error_code) {});
}

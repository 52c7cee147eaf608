#include "Link.h"

#include <boost/beast/core/buffers_to_string.hpp>

#include "Output.h"

namespace {

// So many messages may wait for a client; then no more is read from it.
constexpr std::size_t longestQueue = 64;

} // namespace

Link::Link(std::shared_ptr<Service> service, std::shared_ptr<ClientStream> stream, std::string name)
    : _service(std::move(service)),
      _stream(std::move(stream)),
      _socket(*_stream),
      _name(std::move(name)),
      _number(++_service->lastLink),
      _sentOne(_stream->get_executor()) {}

Link::~Link() {
    _service->links.erase(_number);
}

void Link::run(const Request::Header& upgrade, Yield yield) {
    _stream->becomeLink();
    _socket.read_message_max(64 << 20);
    _socket.auto_fragment(false);
    _socket.set_option(
        websocket::stream_base::timeout{std::chrono::seconds(30), websocket::stream_base::none(), false});
    _socket.async_accept(upgrade, yield);
    _service->links[_number] = this;
    report(_name, {}, "opened");

    beast::flat_buffer received;
    for (;;) {
        beast::error_code error;
        _socket.async_read(received, yield[error]);
        if (error) {
            const bool isGoodbye = error == websocket::error::closed;
            const auto code = static_cast<unsigned>(_socket.reason().code);
            report(_name, {}, isGoodbye ? "closed, " + std::to_string(code) : "lost: " + error.message());
            return;
        }
        receive({beast::buffers_to_string(received.data()), _socket.got_binary()});
        received.clear();
        while (_outgoing.size() > longestQueue) _sentOne.wait(yield);
    }
}

void Link::receive(Message message) {
    report(message.isBinary ? "binary message" : "text message", message.data.size());
    if (_service->manners.echoes) send(std::move(message));
}

void Link::report(const std::string& name, std::optional<std::uint64_t> size, const std::string& note) const {
    print({"link " + std::to_string(_number), name, size, note, _stream->client()});
}

void Link::send(Message message) {
    _outgoing.push_back(std::move(message));
    if (_isSending) return;
    _isSending = true;
    net::spawn(_stream->get_executor(), [self = shared_from_this()](Yield yield) { self->sendAll(yield); });
}

void Link::sendAll(Yield yield) {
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

void Link::close() {
    if (_isClosing) return;
    _isClosing = true;
    _socket.async_close(websocket::close_code::going_away, [self = shared_from_this()](beast::error_code) {});
}

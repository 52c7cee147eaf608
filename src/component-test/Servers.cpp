/*
 * Talks to the program that plays the servers over two kinds of connection. One websocket, opened
 * in the constructor, stays open for events; a thread reads it and hands each JSON object to the
 * listener until a read fails. Commands take another way: tell() opens a new TCP connection for
 * each, posts it and returns the body, so it never touches the socket that the thread is reading.
 */
#include "component-test/Servers.h"

#include <utility>

#include <boost/asio/ip/tcp.hpp>
#include <boost/beast/core/buffers_to_string.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/http.hpp>
#include <boost/beast/websocket.hpp>

#include "common/ParseJson.h"

namespace componenttest {

namespace beast = boost::beast;
namespace http = beast::http;
using boost::asio::ip::tcp;

namespace {

tcp::socket connectTo(boost::asio::io_context& context, const std::string& address) {
    // Splits at the last colon: "H:8080" gives the host H and the port 8080. The host must be a
    // numeric address, because make_address looks up no names.
    const auto colon = address.rfind(':');
    tcp::socket socket(context);
    const auto host = boost::asio::ip::make_address(address.substr(0, colon));
    socket.connect({host, static_cast<std::uint16_t>(std::stoi(address.substr(colon + 1)))});
    return socket;
}

} // namespace

struct Servers::Events {
    explicit Events(const std::string& address) : socket(connectTo(context, address)) {
        socket.handshake(address, "/page/events");
    }

    // Must be declared before the socket, which uses it from construction to destruction.
    boost::asio::io_context context;
    beast::websocket::stream<tcp::socket> socket;
};

Servers::Servers(std::string address, Listener listener, Loss onLost)
    : _address(std::move(address)),
      _listener(std::move(listener)),
      _onLost(std::move(onLost)),
      _events(std::make_unique<Events>(_address)),
      _thread([this] { listen(); }) {}

Servers::~Servers() {
    // Set before the shutdown, which makes the blocked read fail; otherwise listen() would report
    // this end as a loss.
    _isLeaving = true;
    boost::system::error_code ignored;
    _events->socket.next_layer().shutdown(tcp::socket::shutdown_both, ignored);
    _thread.join();
}

void Servers::listen() {
    boost::system::error_code error;
    while (!error) {
        beast::flat_buffer buffer;
        _events->socket.read(buffer, error);
        const auto text = beast::buffers_to_string(buffer.data());
        rapidjson::Document event;
        if (!error && persistence::parseJson(text, event) && event.IsObject()) _listener(event);
    }
    if (!_isLeaving) _onLost();
}

std::string Servers::tell(const std::string& command) const {
    boost::asio::io_context context;
    auto socket = connectTo(context, _address);
    http::request<http::string_body> request(http::verb::post, "/control/", 11, command);
    request.set(http::field::host, _address);
    request.prepare_payload();
    http::write(socket, request);
    beast::flat_buffer buffer;
    http::response<http::string_body> response;
    http::read(socket, buffer, response);
    if (response.result() != http::status::ok) throw std::runtime_error(command + ": " + response.body());
    return response.body();
}

} // namespace componenttest

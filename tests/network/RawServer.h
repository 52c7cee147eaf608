#pragma once

#include <atomic>
#include <functional>
#include <list>
#include <string>
#include <thread>

#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/read.hpp>
#include <boost/asio/read_until.hpp>
#include <boost/asio/write.hpp>

// A server that can send anything, also what no correct server sends. Each connection has a thread, and ends
// when its function returns, or with the server.
class RawServer {
public:
    using Socket = boost::asio::ip::tcp::socket;

    explicit RawServer(std::function<void(Socket&)> serve, const std::string& address = "127.0.0.1")
        : _serve(std::move(serve)),
          _acceptor(_context, {boost::asio::ip::make_address(address), 0}),
          _thread([this] { run(); }) {}
    ~RawServer() {
        _isEnding = true;
        boost::system::error_code ignored;
        Socket(_context).connect(_acceptor.local_endpoint(), ignored);
        _thread.join();
        for (auto& [socket, thread] : _connections) {
            shutdown(socket.native_handle(), SHUT_RDWR);
            thread.join();
        }
    }
    RawServer(const RawServer&) = delete;
    RawServer& operator=(const RawServer&) = delete;

    std::string address(const std::string& scheme = "http") const {
        return scheme + "://127.0.0.1:" + std::to_string(_acceptor.local_endpoint().port());
    }
    std::uint16_t port() const { return _acceptor.local_endpoint().port(); }
    int connections() const { return _count; }

    // Reads a request up to the empty line.
    static std::string readHead(Socket& socket) {
        std::string head;
        boost::asio::read_until(socket, boost::asio::dynamic_buffer(head), "\r\n\r\n");
        return head;
    }
    static void say(Socket& socket, const std::string& text) {
        boost::asio::write(socket, boost::asio::buffer(text));
    }

private:
    struct Connection {
        Socket socket;
        std::thread thread;
    };

    void run() {
        while (true) {
            Socket socket(_context);
            boost::system::error_code error;
            _acceptor.accept(socket, error);
            if (error || _isEnding) return;
            ++_count;
            auto& connection = _connections.emplace_back(Connection{std::move(socket), {}});
            connection.thread = std::thread([this, &connection] { serve(connection.socket); });
        }
    }
    void serve(Socket& socket) const {
        try {
            _serve(socket);
        } catch (const boost::system::system_error&) {
            // The client has closed the connection.
        }
        shutdown(socket.native_handle(), SHUT_RDWR);
    }

    const std::function<void(Socket&)> _serve;
    boost::asio::io_context _context;
    boost::asio::ip::tcp::acceptor _acceptor;
    std::atomic<bool> _isEnding = false;
    std::atomic<int> _count = 0;
    // Used by the accepting thread, and after its end by the destructor.
    std::list<Connection> _connections;
    std::thread _thread;
};

#include "Listener.h"

void Listener::open(unsigned short port, Take take) {
    _take = std::move(take);
    bind(port);
    accept();
}

void Listener::bind(unsigned short port) {
    _acceptor.close();
    _acceptor.open(tcp::v4());
    _acceptor.set_option(tcp::acceptor::reuse_address(true));
    _acceptor.bind({net::ip::address_v4::loopback(), port});
}

void Listener::refuse(std::optional<std::chrono::seconds> time) {
    _return.cancel();
    if (time) {
        _return.expires_after(*time);
        _return.async_wait([this](beast::error_code cancelled) {
            if (cancelled) return;
            accept();
            _onReturn();
        });
    }
    if (!_isAccepting) return;
    _isAccepting = false;
    const auto ours = port();
    // A bound port without a listener refuses connections, and no other program can take it.
    bind(ours);
}

void Listener::accept() {
    _return.cancel();
    if (_isAccepting) return;
    _acceptor.listen(tcp::acceptor::max_listen_connections);
    _isAccepting = true;
    takeNext();
}

void Listener::takeNext() {
    _acceptor.async_accept([this](beast::error_code error, tcp::socket socket) {
        if (error == net::error::operation_aborted) return;
        if (!error) {
            _take(std::move(socket));
            takeNext();
            return;
        }
        // Probably there are no file descriptors left. Some will soon be free again.
        _rest.expires_after(std::chrono::milliseconds(100));
        _rest.async_wait([this](beast::error_code) {
            if (_isAccepting) takeNext();
        });
    });
}

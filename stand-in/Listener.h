#pragma once

#include <functional>
#include <optional>

#include "Network.h"

// Accepts connections on a port of this computer. It can refuse them for a while without losing the port.
class Listener {
public:
    // `onReturn` is called when the listener accepts connections again after a limited time.
    Listener(const net::any_io_executor& executor, std::function<void()> onReturn)
        : _acceptor(executor), _return(executor), _rest(executor), _onReturn(std::move(onReturn)) {}

    using Take = std::function<void(tcp::socket)>;
    // With port 0, takes any free one.
    void open(unsigned short port, Take take);
    unsigned short port() const { return _acceptor.local_endpoint().port(); }

    // Refuses connections, without a time for ever.
    void refuse(std::optional<std::chrono::seconds> time = {});
    void accept();
    bool isRefusing() const { return !_isAccepting; }

private:
    void bind(unsigned short port);
    void takeNext();

    tcp::acceptor _acceptor;
    net::steady_timer _return;
    net::steady_timer _rest;
    const std::function<void()> _onReturn;
    Take _take;
    bool _isAccepting = false;
};

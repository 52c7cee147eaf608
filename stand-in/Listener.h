#pragma once

#include <functional>
#include <optional>

#include "Network.h"

// Takes connections on one port of this computer, and can refuse them for a while without losing the port.
class Listener {
public:
    // The second one is called when it accepts again by itself.
    Listener(const net::any_io_executor& executor, std::function<void()> onReturn)
        : _acceptor(executor), _return(executor), _rest(executor), _onReturn(std::move(onReturn)) {}

    using Take = std::function<void(tcp::socket)>;
    // Port 0 is any free one.
    void open(unsigned short port, Take take);
    unsigned short port() const { return _acceptor.local_endpoint().port(); }

    // For good, or for a time.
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

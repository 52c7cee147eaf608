#pragma once

#include <boost/beast/websocket/stream.hpp>
#include <deque>
#include <memory>
#include <string>

#include "Request.h"
#include "Service.h"

// An open WebSocket, where a client waits for what the service wants of it.
class Link : public std::enable_shared_from_this<Link> {
public:
    Link(std::shared_ptr<Service> service, std::shared_ptr<ClientStream> stream, std::string name);
    ~Link();

    const std::string& name() const { return _name; }

    // Returns when the link is closed.
    void run(const Request::Header& upgrade, Yield yield);

    struct Message {
        std::string data;
        bool isBinary = false;
    };
    void send(Message message);

    void close();
    // Without a goodbye.
    void cut() { _stream->cut(); }

private:
    void receive(Message message);
    void report(const std::string& name, std::optional<std::uint64_t> size,
                const std::string& note = {}) const;
    void sendAll(Yield yield);

    const std::shared_ptr<Service> _service;
    const std::shared_ptr<ClientStream> _stream;
    websocket::stream<ClientStream&, false> _socket;
    const std::string _name;
    const unsigned _number;
    std::deque<Message> _outgoing;
    Condition _sentOne;
    bool _isSending = false;
    bool _isClosing = false;
};

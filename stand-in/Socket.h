#pragma once

#include <boost/beast/websocket/stream.hpp>
#include <deque>
#include <memory>
#include <optional>
#include <string>

#include "Request.h"

// A WebSocket. What is sent waits in a queue, so that nobody has to wait for whoever is at the other end.
class Socket : public std::enable_shared_from_this<Socket> {
public:
    explicit Socket(std::shared_ptr<ClientStream> stream);
    virtual ~Socket() = default;

    struct Message {
        std::string data;
        bool isBinary = false;
    };
    void send(Message message);
    // So many messages wait to be sent.
    std::size_t waiting() const { return _outgoing.size(); }
    // Returns when no more than that many do.
    void waitForQueue(std::size_t longest, Yield yield);

    void close();
    // Without a goodbye.
    void cut() { _stream->cut(); }

protected:
    // Who says nothing for the longest silence has gone.
    void accept(const Request::Header& upgrade, Yield yield,
                std::chrono::steady_clock::duration longestSilence = websocket::stream_base::none());
    // Nothing when it has ended, see ending().
    std::optional<Message> receive(Yield yield);
    // "closed, 1000" after a goodbye, "lost: ..." without one.
    const std::string& ending() const { return _ending; }

    const std::string& client() const { return _stream->client(); }

private:
    void sendAll(Yield yield);

    const std::shared_ptr<ClientStream> _stream;
    websocket::stream<ClientStream&, false> _socket;
    std::deque<Message> _outgoing;
    Condition _sentOne;
    std::string _ending;
    bool _isSending = false;
    bool _isClosing = false;
};

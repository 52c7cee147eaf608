#pragma once

#include <boost/beast/websocket/stream.hpp>
#include <deque>
#include <memory>
#include <optional>
#include <string>

#include "Request.h"

// A WebSocket. Messages wait in a queue, so sending never waits for the client.
class Socket : public std::enable_shared_from_this<Socket> {
public:
    explicit Socket(std::shared_ptr<ClientStream> stream);
    virtual ~Socket() = default;

    struct Message {
        std::string data;
        bool isBinary = false;
    };
    void send(Message message);
    // The number of messages in the queue.
    std::size_t waiting() const { return _outgoing.size(); }
    // Returns when the queue has at most so many messages.
    void waitForQueue(std::size_t longest, Yield yield);

    void close();
    // Closes the connection without a goodbye.
    void cut() { _stream->cut(); }

protected:
    // Closes the socket when the client sends nothing for `longestSilence`.
    void accept(const Request::Header& upgrade, Yield yield,
                std::chrono::steady_clock::duration longestSilence = websocket::stream_base::none());
    // Returns nothing when the socket has ended, see ending().
    std::optional<Message> receive(Yield yield);
    // "closed, 1000" after a goodbye, or "lost: ..." without one.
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

#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "network/http/AsyncHTTPResponseData.h"

namespace network {

class AsyncHTTPRequest;
class HTTPCookieStore;
class SocketStream;

// Sends one request over a connection and receives the answer.
class HTTPExchange final : public std::enable_shared_from_this<HTTPExchange> {
public:
    struct Result {
        HTTPStatusCode status = HTTPStatusCode::TransferFailed;
        std::unique_ptr<IHTTPResponse> response;
        // The connection can take another request, or carries another protocol now.
        bool isOpen = false;
        // The server had closed the connection before it saw this request.
        bool isUnseen = false;
    };
    using Done = std::function<void(Result)>;

    // Whether this is the first request on the connection.
    enum class Use { First, Another };

    HTTPExchange(std::shared_ptr<SocketStream> stream, URL url,
                 std::shared_ptr<const AsyncHTTPRequest> request, std::shared_ptr<HTTPCookieStore> cookies,
                 Use use, Done done);

    void start(bool keepAlive);

private:
    using Error = boost::system::error_code;

    // Sends the piece, and then the rest of the body.
    void send(std::string_view piece);
    void receive();
    bool isSeen(const Error& error) const;
    void finish();

    common::Logger _logger{"AsyncHTTPConnection"};
    const std::shared_ptr<SocketStream> _stream;
    const URL _url;
    const std::shared_ptr<const AsyncHTTPRequest> _request;
    const std::shared_ptr<HTTPCookieStore> _cookies;
    const Use _use;
    const Done _done;
    std::string _head;
    std::string_view _largeBody;
    AsyncHTTPResponseData _answer;
};

} // namespace network

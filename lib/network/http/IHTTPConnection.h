#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "network/http/HTTPHeaders.h"
#include "text/NonInitializingBuffer.h"

namespace network {

// From 100 on, the status that the server has answered. Below 100, the reason why there is no answer.
enum class HTTPStatusCode : std::uint32_t {
    // The answer is not HTTP.
    InvalidResponse = 0,
    ConnectionUnavailable = 1,
    ConnectFailed = 3,
    TransferFailed = 5,
    SwitchingProtocols = 101,
    OK = 200,
    Created = 201,
    Accepted = 202,
    NoContent = 204,
    MovedPermanently = 301,
    Found = 302,
    SeeOther = 303,
    NotModified = 304,
    TemporaryRedirect = 307,
    BadRequest = 400,
    Unauthorized = 401,
    Forbidden = 403,
    // Also used without an answer, when a proxy on the way asks for a password.
    ProxyAuthenticationRequired = 407,
};

class IHTTPRequest {
public:
    using Bytes = core::NonInitializingBuffer<unsigned char>;
    // ByScheme uses TLS for https and for port 443.
    enum class TLSMode : std::uint8_t { Never, Always, ByScheme };

    virtual ~IHTTPRequest() = default;

    virtual void AddHeader(const std::string& name, const std::string& value) = 0;
    virtual void SetTLSMode(TLSMode mode) = 0;
    // Without a method, a request is GET, or POST when it has a body.
    virtual void SetMethod(const std::string& method) = 0;
    virtual void SetContentType(const std::string& type) = 0;
    virtual void SetBody(Bytes body) = 0;
};

class IHTTPResponse {
public:
    using Bytes = core::NonInitializingBuffer<unsigned char>;

    virtual ~IHTTPResponse() = default;

    // The value of the first header with this name, in upper or lower case. Empty when there is none.
    virtual std::string GetHeader(const std::string& name) const = 0;
    virtual std::vector<std::string> GetHeaders(const std::string& name) const = 0;
    virtual const HTTPHeaders& AllHeaders() const = 0;
    // Moves the body out: a second call returns nothing.
    virtual Bytes TakeBody() = 0;
};

// The response is null when there was no answer.
using HTTPResponseHandler = std::function<void(HTTPStatusCode, std::unique_ptr<IHTTPResponse>)>;

// Sends requests to one server. Lives on the main thread, which also gets the answers.
class IHTTPConnection {
public:
    virtual ~IHTTPConnection() = default;

    virtual void SetKeepAlive(bool keepAlive) = 0;
    // The text has the form of a "Set-Cookie" header.
    virtual void SetCookie(const std::string& cookie) = 0;
    virtual void RemoveCookie(const std::string& name) = 0;

    virtual std::unique_ptr<IHTTPRequest> CreateRequest() = 0;
    virtual void Submit(const std::string& url, HTTPResponseHandler handler) = 0;
    virtual void Submit(const std::string& url, std::unique_ptr<IHTTPRequest> request,
                        HTTPResponseHandler handler) = 0;

    // Takes no more requests. Those under way go on.
    virtual void AsyncClose() = 0;
    // Ends the requests under way.
    virtual void AsyncAbort() = 0;
};

} // namespace network

#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "text/NonInitializingBuffer.h"

namespace network {

// From 100 on, what the server has answered. Below, there is no answer.
enum class HTTPStatusCode : std::uint32_t {
    // What came is no HTTP.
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
    // Also without an answer, when the proxy on the way wants to know who it is.
    ProxyAuthenticationRequired = 407,
};

class IHTTPRequest {
public:
    using Bytes = core::NonInitializingBuffer<unsigned char>;
    // By scheme: with TLS for https and for port 443.
    enum class TLSMode : std::uint8_t { Never, Always, ByScheme };

    virtual ~IHTTPRequest() = default;

    virtual void AddHeader(const std::string& name, const std::string& value) = 0;
    virtual void SetTLSMode(TLSMode mode) = 0;
    // Without one, GET or, with a body, POST.
    virtual void SetMethod(const std::string& method) = 0;
    virtual void SetContentType(const std::string& type) = 0;
    virtual void SetBody(Bytes body) = 0;
};

class IHTTPResponse {
public:
    using Bytes = core::NonInitializingBuffer<unsigned char>;

    virtual ~IHTTPResponse() = default;

    // The first of that name, in upper or lower case, or an empty text.
    virtual std::string GetHeader(const std::string& name) const = 0;
    virtual std::vector<std::string> GetHeaders(const std::string& name) const = 0;
    // Once.
    virtual Bytes TakeBody() = 0;
};

// The response is null without an answer.
using HTTPResponseHandler = std::function<void(HTTPStatusCode, std::unique_ptr<IHTTPResponse>)>;

// Takes requests to one server. Lives on the main thread, whose loop brings the answers.
class IHTTPConnection {
public:
    virtual ~IHTTPConnection() = default;

    virtual void SetKeepAlive(bool keepAlive) = 0;
    // As a server would send it.
    virtual void SetCookie(const std::string& cookie) = 0;
    virtual void RemoveCookie(const std::string& name) = 0;

    virtual std::unique_ptr<IHTTPRequest> CreateRequest() = 0;
    virtual void Submit(const std::string& url, HTTPResponseHandler handler) = 0;
    virtual void Submit(const std::string& url, std::unique_ptr<IHTTPRequest> request,
                        HTTPResponseHandler handler) = 0;

    // Takes no more requests; those that run go on.
    virtual void AsyncClose() = 0;
    // Ends those that run.
    virtual void AsyncAbort() = 0;
};

} // namespace network

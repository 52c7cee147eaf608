#pragma once

#include <memory>
#include <string>

#include "common/logging/Logger.h"
#include "network/URL.h"
#include "network/http/AsyncHTTPRequest.h"
#include "network/http/HTTPExchange.h"
#include "network/socket/AsyncTCPSocket.h"

namespace network {

// Sends one request after the other, and keeps the socket for the next one if the server allows it.
class AsyncHTTPConnection final : public IHTTPConnection,
                                  public std::enable_shared_from_this<AsyncHTTPConnection> {
public:
    // Opens a socket of its own for each server.
    AsyncHTTPConnection(SocketServices services, std::shared_ptr<HTTPCookieStore> cookies);
    // Uses a socket that the caller has connected, and no other.
    explicit AsyncHTTPConnection(std::shared_ptr<AsyncTCPSocket> socket);
    ~AsyncHTTPConnection() override;

    // IHTTPConnection
    void SetKeepAlive(bool keepAlive) override { _keepAlive = keepAlive; }
    void SetCookie(const std::string& cookie) override;
    void RemoveCookie(const std::string& name) override;
    std::unique_ptr<IHTTPRequest> CreateRequest() override { return std::make_unique<AsyncHTTPRequest>(); }
    void Submit(const std::string& url, HTTPResponseHandler handler) override;
    void Submit(const std::string& url, std::unique_ptr<IHTTPRequest> request,
                HTTPResponseHandler handler) override;
    void AsyncClose() override;
    void AsyncAbort() override { AsyncClose(); }

    void SubmitRequest(const std::string& url, std::shared_ptr<AsyncHTTPRequest> request,
                       HTTPResponseHandler handler);
    // The proxy that has kept a request from the server, because it asks for a login.
    const std::string& askingProxy() const { return _askingProxy; }
    // Whether a connection to this server is open.
    bool isOpenFor(const std::string& host, std::uint32_t port) const;

private:
    struct Task {
        URL url;
        std::shared_ptr<AsyncHTTPRequest> request;
        HTTPResponseHandler handler;
    };

    void start(Task task);
    void connect(Task task);
    void onConnected(Task task, const std::string& askingProxy, ITCPSocket::ErrorCode code);
    void send(Task task, HTTPExchange::Use use);
    void onResult(Task task, HTTPExchange::Result result);
    bool follow(Task& task, const HTTPExchange::Result& result) const;
    void fail(const Task& task, HTTPStatusCode status);

    common::Logger _logger{"AsyncHTTPConnection"};
    const SocketServices _services;
    const std::shared_ptr<HTTPCookieStore> _cookies;
    const bool _makesOwnSockets;
    std::shared_ptr<AsyncTCPSocket> _socket;
    std::string _askingProxy;
    bool _keepAlive;
};

} // namespace network

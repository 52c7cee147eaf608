#pragma once

#include <chrono>
#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "common/logging/Logger.h"
#include "network/http/IHTTPConnection.h"
#include "network/socket/AsyncTCPSocket.h"

namespace network {

class AsyncHTTPConnection;
class AsyncHTTPRequest;
class HTTPCookieStore;
class PoolConnectionHandle;

// Keeps connections for the next request to the same server. A server has up to four connections, and up to
// 64 requests wait for them.
class AsyncHTTPConnectionPool final : public std::enable_shared_from_this<AsyncHTTPConnectionPool> {
public:
    struct endpoint_t {
        std::uint32_t port = 0;
        std::string host;

        bool operator<(const endpoint_t& other) const {
            return port != other.port ? port < other.port : host < other.host;
        }
        bool operator==(const endpoint_t& other) const { return port == other.port && host == other.host; }
    };

    AsyncHTTPConnectionPool(SocketServices services, std::shared_ptr<HTTPCookieStore> cookies);
    ~AsyncHTTPConnectionPool();

    std::shared_ptr<IHTTPConnection> CreateConnectionHandle();
    HTTPCookieStore& cookies() { return *_cookies; }

    // A request goes on when its handle is destroyed.
    void submit(std::weak_ptr<PoolConnectionHandle> user, const endpoint_t& endpoint, const std::string& url,
                std::shared_ptr<AsyncHTTPRequest> request, HTTPResponseHandler handler);
    void abort(const std::shared_ptr<PoolConnectionHandle>& user, const endpoint_t& endpoint);

private:
    using Clock = std::chrono::steady_clock;

    struct connection_data_t {
        std::shared_ptr<AsyncHTTPConnection> connection;
        Clock::time_point lastUsed;
        bool isBusy;
        std::weak_ptr<PoolConnectionHandle> user;
    };
    using Connection = std::shared_ptr<connection_data_t>;
    struct pending_request_t {
        std::weak_ptr<PoolConnectionHandle> user;
        std::string url;
        std::shared_ptr<AsyncHTTPRequest> request;
        HTTPResponseHandler handler;
    };
    enum class RequestHandlingMethod { Immediate, Queue, Reject };

    RequestHandlingMethod DecideHandling(const endpoint_t& endpoint);
    Connection GetOrCreateConnection(const endpoint_t& endpoint);
    void ExecuteRequest(const endpoint_t& endpoint, pending_request_t request);
    void OnPooledRequestDone(const endpoint_t& endpoint, connection_data_t& data, HTTPStatusCode status);
    void ProcessQueue(const endpoint_t& endpoint);
    void RemoveStaleConnections();

    common::Logger _logger{"AsyncHTTPConnectionPool"};
    const SocketServices _services;
    const std::shared_ptr<HTTPCookieStore> _cookies;
    std::map<endpoint_t, std::vector<Connection>> _connections;
    std::map<endpoint_t, std::deque<pending_request_t>> _waiting;
};

// A caller's access to the pool, for one server. The first request decides which.
class PoolConnectionHandle final : public IHTTPConnection,
                                   public std::enable_shared_from_this<PoolConnectionHandle> {
public:
    explicit PoolConnectionHandle(std::shared_ptr<AsyncHTTPConnectionPool> pool) : _pool(std::move(pool)) {}

    // The pool keeps all connections.
    void SetKeepAlive(bool) override {}
    void SetCookie(const std::string& cookie) override;
    void RemoveCookie(const std::string& name) override;
    std::unique_ptr<IHTTPRequest> CreateRequest() override;
    void Submit(const std::string& url, HTTPResponseHandler handler) override;
    void Submit(const std::string& url, std::unique_ptr<IHTTPRequest> request,
                HTTPResponseHandler handler) override;
    void AsyncClose() override { _isClosed = true; }
    void AsyncAbort() override { _pool->abort(shared_from_this(), _endpoint); }

private:
    bool BindEndpoint(const std::string& url);

    const std::shared_ptr<AsyncHTTPConnectionPool> _pool;
    common::Logger _logger{"PoolConnectionHandle"};
    AsyncHTTPConnectionPool::endpoint_t _endpoint;
    bool _isClosed = false;
};

} // namespace network

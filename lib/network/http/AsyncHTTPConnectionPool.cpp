#include "network/http/AsyncHTTPConnectionPool.h"

#include <algorithm>

#include <boost/asio/dispatch.hpp>

#include "common/logging/Masking.h"
#include "network/AsyncService.h"
#include "network/http/AsyncHTTPConnection.h"
#include "network/http/HTTPCookieStore.h"

namespace network {
namespace {

constexpr std::ptrdiff_t mostBusy = 4;
constexpr std::size_t mostWaiting = 64;
constexpr auto longestIdle = std::chrono::minutes(15);

} // namespace

AsyncHTTPConnectionPool::AsyncHTTPConnectionPool(SocketServices services,
                                                 std::shared_ptr<HTTPCookieStore> cookies)
    : _services(std::move(services)), _cookies(std::move(cookies)) {}

AsyncHTTPConnectionPool::~AsyncHTTPConnectionPool() = default;

std::shared_ptr<IHTTPConnection> AsyncHTTPConnectionPool::CreateConnectionHandle() {
    return std::make_shared<PoolConnectionHandle>(shared_from_this());
}

void AsyncHTTPConnectionPool::submit(std::weak_ptr<PoolConnectionHandle> user, const endpoint_t& endpoint,
                                     const std::string& url, std::shared_ptr<AsyncHTTPRequest> request,
                                     HTTPResponseHandler handler) {
    pending_request_t pending{std::move(user), url, std::move(request), std::move(handler)};
    boost::asio::dispatch(_services.loop->IoContext(), [self = shared_from_this(), endpoint, pending] {
        self->RemoveStaleConnections();
        switch (self->DecideHandling(endpoint)) {
            case RequestHandlingMethod::Immediate:
                return self->ExecuteRequest(endpoint, pending);
            case RequestHandlingMethod::Queue:
                return self->_waiting[endpoint].push_back(pending);
            case RequestHandlingMethod::Reject:
                return pending.handler(HTTPStatusCode::ConnectionUnavailable, nullptr);
        }
    });
}

AsyncHTTPConnectionPool::RequestHandlingMethod AsyncHTTPConnectionPool::DecideHandling(
    const endpoint_t& endpoint) {
    const auto& all = _connections[endpoint];
    const auto busy =
        std::count_if(all.begin(), all.end(), [](const Connection& each) { return each->isBusy; });
    if (busy < static_cast<std::ptrdiff_t>(all.size()) || busy < mostBusy)
        return RequestHandlingMethod::Immediate;
    const auto waiting = _waiting.find(endpoint);
    return waiting == _waiting.end() || waiting->second.size() < mostWaiting ? RequestHandlingMethod::Queue
                                                                             : RequestHandlingMethod::Reject;
}

// Takes the connection that was used last, so that connections too many stay idle and are removed.
AsyncHTTPConnectionPool::Connection AsyncHTTPConnectionPool::GetOrCreateConnection(
    const endpoint_t& endpoint) {
    Connection best;
    auto& all = _connections[endpoint];
    for (const auto& each : all) {
        if (!each->isBusy && (!best || each->lastUsed > best->lastUsed)) best = each;
    }
    const char* const found = best ? "Using existing" : "Created new";
    if (!best) {
        best = std::make_shared<connection_data_t>(connection_data_t{
            std::make_shared<AsyncHTTPConnection>(_services, _cookies), Clock::now(), false, {}});
        all.push_back(best);
    }
    _logger.debug("%s connection for endpoint %s:%u", found, endpoint.host.c_str(), endpoint.port);
    return best;
}

void AsyncHTTPConnectionPool::ExecuteRequest(const endpoint_t& endpoint, pending_request_t request) {
    const auto data = GetOrCreateConnection(endpoint);
    data->isBusy = true;
    data->user = request.user;
    data->connection->SubmitRequest(
        request.url, request.request,
        [self = shared_from_this(), endpoint, data, handler = std::move(request.handler)](
            HTTPStatusCode status, std::unique_ptr<IHTTPResponse> response) {
            self->OnPooledRequestDone(endpoint, *data, status);
            // Requests that wait go first, before new ones that the handler may submit.
            self->ProcessQueue(endpoint);
            handler(status, std::move(response));
        });
}

void AsyncHTTPConnectionPool::OnPooledRequestDone(const endpoint_t& endpoint, connection_data_t& data,
                                                  HTTPStatusCode status) {
    data.isBusy = false;
    data.user.reset();
    data.lastUsed = Clock::now();
    // After a redirect the connection may lead to another server.
    if (data.connection->isOpenFor(endpoint.host, endpoint.port)) return;
    data.lastUsed = Clock::time_point::min();
    _logger.debug("Connection for endpoint %s:%u will be removed because %s", endpoint.host.c_str(),
                  endpoint.port,
                  status < static_cast<HTTPStatusCode>(100) ? "of transport layer failure" : "it was closed");
}

void AsyncHTTPConnectionPool::ProcessQueue(const endpoint_t& endpoint) {
    RemoveStaleConnections();
    const auto waiting = _waiting.find(endpoint);
    if (waiting == _waiting.end() || DecideHandling(endpoint) != RequestHandlingMethod::Immediate) return;
    auto next = std::move(waiting->second.front());
    waiting->second.pop_front();
    if (waiting->second.empty()) _waiting.erase(waiting);
    ExecuteRequest(endpoint, std::move(next));
}

void AsyncHTTPConnectionPool::RemoveStaleConnections() {
    const auto oldest = Clock::now() - longestIdle;
    for (auto each = _connections.begin(); each != _connections.end();) {
        auto& [endpoint, all] = *each;
        const auto isStale = [&endpoint = endpoint, oldest, this](const Connection& data) {
            if (data->isBusy || data->lastUsed >= oldest) return false;
            data->connection->AsyncClose();
            _logger.debug("Removed stale connection to endpoint %s:%u", endpoint.host.c_str(), endpoint.port);
            return true;
        };
        all.erase(std::remove_if(all.begin(), all.end(), isStale), all.end());
        each = all.empty() ? _connections.erase(each) : std::next(each);
    }
}

void AsyncHTTPConnectionPool::abort(const std::shared_ptr<PoolConnectionHandle>& user,
                                    const endpoint_t& endpoint) {
    const auto found = _connections.find(endpoint);
    if (found == _connections.end()) return;
    for (const auto& each : found->second) {
        if (each->isBusy && each->user.lock() == user) each->connection->AsyncAbort();
    }
}

void PoolConnectionHandle::SetCookie(const std::string& cookie) {
    _pool->cookies().SetCookie(cookie);
}

void PoolConnectionHandle::RemoveCookie(const std::string& name) {
    _pool->cookies().RemoveCookie(name);
}

std::unique_ptr<IHTTPRequest> PoolConnectionHandle::CreateRequest() {
    return std::make_unique<AsyncHTTPRequest>();
}

void PoolConnectionHandle::Submit(const std::string& url, HTTPResponseHandler handler) {
    Submit(url, CreateRequest(), std::move(handler));
}

void PoolConnectionHandle::Submit(const std::string& url, std::unique_ptr<IHTTPRequest> request,
                                  HTTPResponseHandler handler) {
    if (!BindEndpoint(url)) return handler(HTTPStatusCode::ConnectionUnavailable, nullptr);
    _pool->submit(weak_from_this(), _endpoint, url,
                  std::shared_ptr<AsyncHTTPRequest>(static_cast<AsyncHTTPRequest*>(request.release())),
                  std::move(handler));
}

bool PoolConnectionHandle::BindEndpoint(const std::string& address) {
    if (_isClosed) {
        _logger.warning("Pooled connection already closed.");
        return false;
    }
    URL url;
    if (!ParseURL(address, url)) {
        _logger.warning("This is no address: %s", common::maskUrl(address).c_str());
        return false;
    }
    url.Normalize();
    url.ApplyDefaultPort();
    AsyncHTTPConnectionPool::endpoint_t endpoint{url.port, url.host};
    if (_endpoint.port != 0 && !(endpoint == _endpoint)) {
        _logger.warning("Pooled connection being recycled with different end-point.");
        return false;
    }
    _endpoint = std::move(endpoint);
    return true;
}

} // namespace network

#include "network/http/AsyncHTTPConnection.h"

#include <algorithm>

#include <boost/asio/dispatch.hpp>

#include "common/logging/Masking.h"
#include "network/AsyncService.h"
#include "network/http/HTTPCookieStore.h"
#include "network/http/Redirect.h"
#include "network/proxy/INetworkConnectivity.h"
#include "network/socket/SocketStream.h"

namespace network {
namespace {

using ErrorCode = ITCPSocket::ErrorCode;

std::string shown(const URL& url) {
    return common::maskUrl(url.ToString());
}

} // namespace

AsyncHTTPConnection::AsyncHTTPConnection(SocketServices services, std::shared_ptr<HTTPCookieStore> cookies)
    : _services(std::move(services)),
      _cookies(std::move(cookies)),
      _makesOwnSockets(true),
      _keepAlive(true) {}

AsyncHTTPConnection::AsyncHTTPConnection(std::shared_ptr<AsyncTCPSocket> socket)
    : _services(socket->services()),
      _cookies(std::make_shared<HTTPCookieStore>()),
      _makesOwnSockets(false),
      _socket(std::move(socket)),
      _keepAlive(false) {}

AsyncHTTPConnection::~AsyncHTTPConnection() = default;

void AsyncHTTPConnection::SetCookie(const std::string& cookie) {
    _cookies->SetCookie(cookie);
}

void AsyncHTTPConnection::RemoveCookie(const std::string& name) {
    _cookies->RemoveCookie(name);
}

void AsyncHTTPConnection::Submit(const std::string& url, HTTPResponseHandler handler) {
    Submit(url, CreateRequest(), std::move(handler));
}

void AsyncHTTPConnection::Submit(const std::string& url, std::unique_ptr<IHTTPRequest> request,
                                 HTTPResponseHandler handler) {
    SubmitRequest(url, std::shared_ptr<AsyncHTTPRequest>(static_cast<AsyncHTTPRequest*>(request.release())),
                  std::move(handler));
}

void AsyncHTTPConnection::SubmitRequest(const std::string& address, std::shared_ptr<AsyncHTTPRequest> request,
                                        HTTPResponseHandler handler) {
    Task task{{}, std::move(request), std::move(handler)};
    bool isAddress = ParseURL(address, task.url);
    task.url.Normalize();
    task.url.ApplyDefaultPort();
    isAddress = isAddress && task.url.HasValidPort();
    boost::asio::dispatch(_services.loop->IoContext(), [self = shared_from_this(), task, isAddress] {
        if (isAddress) return self->start(task);
        self->_logger.error("No address to send a request to: <%s>", shown(task.url).c_str());
        task.handler(HTTPStatusCode::ConnectionUnavailable, nullptr);
    });
}

bool AsyncHTTPConnection::isOpenFor(const std::string& host, std::uint32_t port) const {
    return _socket && _socket->stream() && _socket->host() == host && _socket->port() == port;
}

void AsyncHTTPConnection::start(Task task) {
    if (!_makesOwnSockets) {
        if (_socket) return send(std::move(task), HTTPExchange::Use::First);
        _logger.error(
            "TCP socket object absent even though HTTP connection expected to operate on existing supplied "
            "socket.");
        return task.handler(HTTPStatusCode::ConnectionUnavailable, nullptr);
    }
    const auto& url = task.url;
    const bool isReady = isOpenFor(url.host, url.port) &&
                         _socket->stream()->isSecure() == task.request->usesTLS(url) &&
                         _services.connectivity->IsConnected();
    isReady ? send(std::move(task), HTTPExchange::Use::Another) : connect(std::move(task));
}

void AsyncHTTPConnection::connect(Task task) {
    AsyncClose();
    const auto url = task.url;
    _logger.debug("Instantiating a new TCP socket while connecting to %s", shown(url).c_str());
    _socket = AsyncTCPSocket::create(_services);
    _socket->SetKeepAlive(true);
    const bool useTLS = task.request->usesTLS(url);
    _socket->Connect(url.host, static_cast<std::uint16_t>(url.port), useTLS,
                     _services.connectivity->FindProxy(url.ToString()),
                     [self = shared_from_this(), task = std::move(task), socket = _socket](ErrorCode code) {
                         self->onConnected(task, socket->askingProxy(), code);
                     });
}

void AsyncHTTPConnection::onConnected(Task task, const std::string& askingProxy, ErrorCode code) {
    if (code == ErrorCode::NoError) return send(std::move(task), HTTPExchange::Use::First);
    if (code == ErrorCode::ProxyAuthRequired) {
        _logger.debug("Authentication required when connecting to proxy <%s>", askingProxy.c_str());
        _askingProxy = askingProxy;
        return fail(task, HTTPStatusCode::ProxyAuthenticationRequired);
    }
    _logger.error("Error while connecting to <%s>: %s", shown(task.url).c_str(), ToString(code));
    fail(task, HTTPStatusCode::ConnectFailed);
}

void AsyncHTTPConnection::send(Task task, HTTPExchange::Use use) {
    const auto stream = _socket ? _socket->stream() : nullptr;
    if (!stream) return fail(task, HTTPStatusCode::ConnectionUnavailable);
    auto onDone = [self = shared_from_this(), task](HTTPExchange::Result result) {
        self->onResult(task, std::move(result));
    };
    std::make_shared<HTTPExchange>(stream, task.url, task.request, _cookies, use, std::move(onDone))
        ->start(_keepAlive);
}

void AsyncHTTPConnection::onResult(Task task, HTTPExchange::Result result) {
    if (result.isUnseen) return connect(std::move(task));
    if (!result.response) return fail(task, result.status);
    _services.connectivity->ResetConnectivityCheck();
    const bool isFollowed = follow(task, result);
    // Closing can wait for the server. The answer is passed on without waiting.
    if (!result.isOpen) AsyncClose();
    if (!isFollowed) return task.handler(result.status, std::move(result.response));
    if (!_makesOwnSockets && !isOpenFor(task.url.host, task.url.port))
        return task.handler(HTTPStatusCode::ConnectionUnavailable, nullptr);
    start(std::move(task));
}

// When the answer redirects, changes the task to the new address and returns true.
bool AsyncHTTPConnection::follow(Task& task, const HTTPExchange::Result& result) const {
    static constexpr HTTPStatusCode redirects[] = {HTTPStatusCode::MovedPermanently, HTTPStatusCode::Found,
                                                   HTTPStatusCode::SeeOther,
                                                   HTTPStatusCode::TemporaryRedirect};
    const bool isRedirect =
        std::find(std::begin(redirects), std::end(redirects), result.status) != std::end(redirects);
    const auto location = result.response->GetHeader("Location");
    if (!isRedirect || location.empty() || task.request->redirectsLeft == 0) return false;
    const auto to = ResolveLocation(task.url, location);
    // Never from HTTPS to HTTP: the caller trusts the answer.
    if (!to || (task.url.scheme == "https" && to->scheme != "https")) return false;
    if (result.status == HTTPStatusCode::SeeOther) {
        if (!common::equalsIgnoringCase(task.request->method, "HEAD")) task.request->method = "GET";
        task.request->body = {};
    }
    Redirect(*task.request, task.url, *to);
    task.url = *to;
    return true;
}

void AsyncHTTPConnection::fail(const Task& task, HTTPStatusCode status) {
    if (_makesOwnSockets) AsyncClose();
    task.handler(status, nullptr);
}

void AsyncHTTPConnection::AsyncClose() {
    if (const auto socket = std::exchange(_socket, nullptr)) socket->Close({});
}

} // namespace network

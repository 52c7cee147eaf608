#include "network/AsyncNetworkFactory.h"

#include "network/AsyncService.h"
#include "network/http/AsyncHTTPConnectionPool.h"
#include "network/http/HTTPCookieStore.h"
#include "network/proxy/NetworkConnectivityWindows.h"
#include "network/socket/AsyncSSLContext.h"
#include "network/websocket/AsyncWebSocket.h"

namespace network {

AsyncNetworkFactory::AsyncNetworkFactory(std::shared_ptr<AsyncService> service)
    : _services{service, std::make_shared<AsyncSSLContext>(), std::make_shared<NetworkConnectivityWindows>()},
      _cookies(std::make_shared<HTTPCookieStore>()),
      _pool(std::make_shared<AsyncHTTPConnectionPool>(_services, _cookies)) {}

AsyncNetworkFactory::~AsyncNetworkFactory() = default;

std::shared_ptr<ITCPSocket> AsyncNetworkFactory::CreateTCPSocket() {
    return AsyncTCPSocket::create(_services);
}

std::shared_ptr<IHTTPConnection> AsyncNetworkFactory::GetHTTPConnection() {
    return _pool->CreateConnectionHandle();
}

std::shared_ptr<IWebSocket> AsyncNetworkFactory::CreateWebSocket() {
    return std::make_shared<AsyncWebSocket>(_services);
}

} // namespace network

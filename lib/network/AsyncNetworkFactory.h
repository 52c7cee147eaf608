#pragma once

#include "network/INetworkFactory.h"
#include "network/socket/AsyncTCPSocket.h"

namespace network {

class AsyncHTTPConnectionPool;

class AsyncNetworkFactory final : public INetworkFactory {
public:
    explicit AsyncNetworkFactory(std::shared_ptr<AsyncService> service);
    ~AsyncNetworkFactory() override;

    std::shared_ptr<ITCPSocket> CreateTCPSocket() override;
    std::shared_ptr<IHTTPConnection> GetHTTPConnection() override;
    std::shared_ptr<IWebSocket> CreateWebSocket() override;
    std::shared_ptr<INetworkConnectivity> GetNetworkConnectivity() override { return _services.connectivity; }
    std::shared_ptr<HTTPCookieStore> GetCookieStore() override { return _cookies; }

private:
    const SocketServices _services;
    const std::shared_ptr<HTTPCookieStore> _cookies;
    const std::shared_ptr<AsyncHTTPConnectionPool> _pool;
};

} // namespace network

#pragma once

#include <memory>

namespace network {

class HTTPCookieStore;
class IHTTPConnection;
class INetworkConnectivity;
class ITCPSocket;
class IWebSocket;

// Makes the connections of the network client. All of them live on the main thread, and share the proxy, the
// cookies and the trusted authorities.
class INetworkFactory {
public:
    virtual ~INetworkFactory() = default;

    virtual std::shared_ptr<ITCPSocket> CreateTCPSocket() = 0;
    // The connections come from a pool and are kept for the next request.
    virtual std::shared_ptr<IHTTPConnection> GetHTTPConnection() = 0;
    virtual std::shared_ptr<IWebSocket> CreateWebSocket() = 0;
    virtual std::shared_ptr<INetworkConnectivity> GetNetworkConnectivity() = 0;
    virtual std::shared_ptr<HTTPCookieStore> GetCookieStore() = 0;
};

} // namespace network

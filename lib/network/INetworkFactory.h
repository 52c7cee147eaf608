#pragma once

#include <memory>

namespace network {

class HTTPCookieStore;
class IHTTPConnection;
class INetworkConnectivity;
class ITCPSocket;
class IWebSocket;

// The way into the network client. Everything that it makes lives on the main thread, and shares the proxy,
// the cookies and the trusted authorities.
class INetworkFactory {
public:
    virtual ~INetworkFactory() = default;

    virtual std::shared_ptr<ITCPSocket> CreateTCPSocket() = 0;
    // Connections are shared behind the scenes and kept for the next request.
    virtual std::shared_ptr<IHTTPConnection> GetHTTPConnection() = 0;
    virtual std::shared_ptr<IWebSocket> CreateWebSocket() = 0;
    virtual std::shared_ptr<INetworkConnectivity> GetNetworkConnectivity() = 0;
    virtual std::shared_ptr<HTTPCookieStore> GetCookieStore() = 0;
};

} // namespace network

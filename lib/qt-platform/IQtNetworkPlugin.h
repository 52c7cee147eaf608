#pragma once

#include <functional>
#include <memory>
#include <string>

#include "qt-platform/IHttpQuery.h"
#include "qt-platform/IProxyAuthenticator.h"
#include "qt-platform/IWebSocket.h"
#include "qt-platform/QtOwned.h"

class IQtNetworkPlugin {
public:
    using ProxyCredentialsRequestHandler = std::function<void(const std::string& description)>;

    virtual ~IQtNetworkPlugin() = default;

    virtual QtOwned<IHttpQuery> createHttpQuery() = 0;
    virtual QtOwned<IWebSocket> createWebSocket() = 0;
    virtual std::shared_ptr<IProxyAuthenticator> getProxyAuthenticator() = 0;

    // The handler gets "host : port" when a proxy asks for a login that is not known. It is called on a Qt
    // thread and must not block.
    virtual void setProxyCredentialsRequestHandler(ProxyCredentialsRequestHandler handler) = 0;
};

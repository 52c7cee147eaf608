#pragma once

#include "qt-platform/IQtNetworkPlugin.h"

class QThread;

namespace common {
class ITaskScheduler;
namespace credentialstorage {
class ICredentialStorage;
}
} // namespace common

// The network half of the Qt platform: what all queries and WebSockets of the process share.
class QtNetwork final : public IQtNetworkPlugin {
public:
    QtNetwork(QThread& thread, common::ITaskScheduler& scheduler,
              common::credentialstorage::ICredentialStorage* credentialStorage);

    // Requests the end of what lives on the Qt thread, before that thread stops.
    void shutdown();

    QtOwned<IHttpQuery> createHttpQuery() override;
    QtOwned<IWebSocket> createWebSocket() override;
    std::shared_ptr<IProxyAuthenticator> getProxyAuthenticator() override;
    void setProxyCredentialsAcceptedHandler(ProxyCredentialsAcceptedHandler handler) override;
    void setProxyCredentialsRequestHandler(ProxyCredentialsRequestHandler handler) override;
};

#pragma once

#include <functional>
#include <memory>

#include "network/proxy/INetworkConnectivity.h"
#include "network/proxy/Passage.h"
#include "qt-platform/ServerAccessManager.h"

namespace network {
class ProxyRelay;
}

// The network access manager of all queries on one thread. It is made there when the first of them needs it:
// parts of it stay on the thread that makes it, wherever it is moved.
class NetworkAccess final : public QObject {
public:
    using ProxyHandler = std::function<void(const QNetworkProxy&)>;

    // Told when a proxy wants to know who we are. It gets no answer here.
    NetworkAccess(QThread& thread, std::shared_ptr<network::INetworkConnectivity> connectivity,
                  std::weak_ptr<network::ProxyRelay> relay, ProxyHandler onProxyAuthenticationRequired);

    // What is known of the way to the network.
    network::INetworkConnectivity& way() const { return *_connectivity; }
    // Through the relay, for those queries alone.
    std::shared_ptr<const network::Passage> passage() const { return _passage; }

    // For that thread only.
    ServerAccessManager& manager();

private:
    const std::shared_ptr<network::INetworkConnectivity> _connectivity;
    const std::weak_ptr<network::ProxyRelay> _relay;
    const std::shared_ptr<network::Passage> _passage = std::make_shared<network::Passage>();
    const ProxyHandler _onProxyAuthenticationRequired;
    std::unique_ptr<ServerAccessManager> _manager;
};

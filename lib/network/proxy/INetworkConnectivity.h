#pragma once

#include <memory>
#include <string>

#include "network/Hindrance.h"
#include "network/proxy/Proxy.h"

namespace network {

class ProxyPasswords;
struct SocketSignals;

// Whether there is a network, and which way leads out of it.
class INetworkConnectivity {
public:
    virtual ~INetworkConnectivity() = default;

    // Something has just come through: for a while there is no need to ask the system.
    virtual void ResetConnectivityCheck() = 0;
    virtual bool IsConnected() = 0;
    virtual void SetOffline(bool isOffline) = 0;

    virtual void SetUseSystemProxy(bool use) = 0;
    // Goes before what the system says, unless its host is empty.
    virtual void SetProxy(const Proxy& proxy) = 0;
    // For an address.
    virtual Proxies FindProxy(const std::string& url) = 0;

    // Others of the process may share them.
    virtual void SetProxyPasswords(std::shared_ptr<ProxyPasswords> passwords) = 0;
    virtual std::shared_ptr<ProxyPasswords> GetProxyPasswords() const = 0;

    // Of the latest attempt to get through. Whoever has made it says so; any thread may.
    virtual void SetHindrance(Hindrance hindrance) = 0;
    virtual Hindrance GetHindrance() const = 0;
    virtual SocketSignals& GetSocketSignals() = 0;
};

} // namespace network

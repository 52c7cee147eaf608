#pragma once

#include <memory>
#include <string>

#include "network/Hindrance.h"
#include "network/URL.h"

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
    virtual void SetProxy(const URL& proxy) = 0;
    // For an address. Without a host: none is needed.
    virtual URL FindProxy(const std::string& url) = 0;

    // Others of the process may share them.
    virtual void SetProxyPasswords(std::shared_ptr<ProxyPasswords> passwords) = 0;
    virtual std::shared_ptr<ProxyPasswords> GetProxyPasswords() const = 0;

    // Of the latest attempt to get through. Whoever has made it says so; any thread may.
    virtual void SetHindrance(Hindrance hindrance) = 0;
    virtual Hindrance GetHindrance() const = 0;
    // Something got through and was of no use: nothing that is in the way, but a failure all the same.
    virtual void SetFailed() = 0;
    // Asked once for each attempt that would go through a proxy. When nobody is signed in, it is the last
    // user's, and may lead nowhere although it says "200": the next attempt after a failure goes the other
    // way.
    virtual bool TriesWithoutProxy() = 0;

    virtual SocketSignals& GetSocketSignals() = 0;
};

} // namespace network

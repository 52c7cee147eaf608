#pragma once

#include <memory>
#include <string>

#include "network/Hindrance.h"
#include "network/proxy/Proxy.h"

namespace network {

class ProxyPasswords;
struct SocketSignals;

// Knows whether there is a network, which proxies lead out of it, and what is in the way.
class INetworkConnectivity {
public:
    virtual ~INetworkConnectivity() = default;

    // Call this when data has arrived: for a while Windows need not be asked.
    virtual void ResetConnectivityCheck() = 0;
    virtual bool IsConnected() = 0;

    // This proxy is used in place of the ones set in Windows. An empty host removes it.
    virtual void SetProxy(const Proxy& proxy) = 0;
    // The proxies for an address.
    virtual Proxies FindProxy(const std::string& url) = 0;

    // Several parts of the process can share the passwords.
    virtual void SetProxyPasswords(std::shared_ptr<ProxyPasswords> passwords) = 0;
    virtual std::shared_ptr<ProxyPasswords> GetProxyPasswords() const = 0;

    // The result of the latest attempt to reach the servers. Each attempt reports its own, from any thread.
    virtual void SetHindrance(Hindrance hindrance) = 0;
    virtual Hindrance GetHindrance() const = 0;
    virtual SocketSignals& GetSocketSignals() = 0;
};

} // namespace network

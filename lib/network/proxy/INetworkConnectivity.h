#pragma once

#include <string>

#include "network/URL.h"

namespace network {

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

    virtual void SetProxyCredentials(const std::string& user, const std::string& password) = 0;
    // Both empty when there are none, or when a proxy has refused them: trying again could lock the
    // customer's account.
    virtual void GetProxyCredentials(std::string& user, std::string& password) const = 0;
    virtual void RefuseProxyCredentials(const std::string& user, const std::string& password) = 0;

    virtual SocketSignals& GetSocketSignals() = 0;
};

} // namespace network

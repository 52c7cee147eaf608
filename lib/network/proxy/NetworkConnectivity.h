#pragma once

#include "common/logging/Logger.h"
#include "network/proxy/INetworkConnectivity.h"
#include "network/proxy/SocketSignals.h"

namespace network {

// What is the same on every system.
class NetworkConnectivity : public INetworkConnectivity {
public:
    void ResetConnectivityCheck() override;
    bool IsConnected() override;
    void SetOffline(bool isOffline) override { _isOffline = isOffline; }
    void SetUseSystemProxy(bool) override {}
    void SetProxy(const URL& proxy) override { _proxy = proxy; }
    URL FindProxy(const std::string& url) override;
    void SetProxyCredentials(const std::string& user, const std::string& password) override;
    void GetProxyCredentials(std::string& user, std::string& password) const override;
    void RefuseProxyCredentials(const std::string& user, const std::string& password) override;
    SocketSignals& GetSocketSignals() override { return _signals; }

protected:
    virtual URL GetProxyForURL(const std::string&) { return {}; }
    virtual void RestartConnectivityWindow() {}
    virtual bool CheckConnected() { return true; }

    common::Logger _logger{"NetworkConnectivity"};

private:
    bool _isOffline = false;
    SocketSignals _signals;
    URL _proxy;
    std::string _user;
    std::string _password;
    bool _areRefused = false;
};

} // namespace network

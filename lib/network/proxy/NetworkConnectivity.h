#pragma once

#include <atomic>

#include "common/logging/Logger.h"
#include "network/proxy/INetworkConnectivity.h"
#include "network/proxy/ProxyPasswords.h"

namespace network {

// The part of INetworkConnectivity that does not depend on the system.
class NetworkConnectivity : public INetworkConnectivity {
public:
    void ResetConnectivityCheck() override;
    bool IsConnected() override;
    void SetOffline(bool isOffline) override { _isOffline = isOffline; }
    void SetUseSystemProxy(bool) override {}
    void SetProxy(const Proxy& proxy) override { _proxy = proxy; }
    Proxies FindProxy(const std::string& url) override;
    void SetProxyPasswords(std::shared_ptr<ProxyPasswords> passwords) override {
        _passwords = std::move(passwords);
    }
    std::shared_ptr<ProxyPasswords> GetProxyPasswords() const override { return _passwords; }
    void SetHindrance(Hindrance hindrance) override;
    Hindrance GetHindrance() const override { return _hindrance; }
    SocketSignals& GetSocketSignals() override { return _signals; }

protected:
    virtual Proxies GetProxyForURL(const std::string&) { return {}; }
    virtual void RestartConnectivityWindow() {}
    virtual bool CheckConnected() { return true; }

    common::Logger _logger{"NetworkConnectivity"};

private:
    bool _isOffline = false;
    std::atomic<Hindrance> _hindrance = Hindrance::None;
    SocketSignals _signals;
    Proxy _proxy;
    std::shared_ptr<ProxyPasswords> _passwords = std::make_shared<ProxyPasswords>();
};

} // namespace network

#pragma once

#include <atomic>

#include "common/logging/Logger.h"
#include "network/proxy/INetworkConnectivity.h"
#include "network/proxy/ProxyPasswords.h"
#include "network/proxy/ProxySearch.h"

namespace network {

// Finds the proxies that are set, and always expects a network.
class NetworkConnectivity : public INetworkConnectivity {
public:
    void ResetConnectivityCheck() override {}
    bool IsConnected() override { return true; }
    void SetProxy(const Proxy& proxy) override { _proxy = proxy; }
    Proxies FindProxy(const std::string& url) override;
    void SetProxyPasswords(std::shared_ptr<ProxyPasswords> passwords) override {
        _passwords = std::move(passwords);
    }
    std::shared_ptr<ProxyPasswords> GetProxyPasswords() const override { return _passwords; }
    void SetHindrance(Hindrance hindrance) override;
    Hindrance GetHindrance() const override { return _hindrance; }
    SocketSignals& GetSocketSignals() override { return _signals; }

private:
    common::Logger _logger{"NetworkConnectivity"};
    std::atomic<Hindrance> _hindrance = Hindrance::None;
    SocketSignals _signals;
    Proxy _proxy;
    ProxySearch _search;
    std::shared_ptr<ProxyPasswords> _passwords = std::make_shared<ProxyPasswords>();
};

} // namespace network

#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "common/events/Delegate.h"

namespace common {

using Bytes = std::vector<std::uint8_t>;

// Gets the events of a connection, as tasks of the main thread.
class IConnectionDelegate {
public:
    // Why a connection has ended. A reason that was set is reported with every end until another one is set.
    enum class DisconnectReason : std::int32_t {
        NoReconnect,
        ReconnectAfterBackoff,
        ReconnectNow,
        ProxyAuthenticationNeeded,
    };

    virtual ~IConnectionDelegate() = default;

    // Without a proxy, the host is empty and the port is 0.
    virtual void onConnected(const std::string& proxyHost, std::uint16_t proxyPort,
                             const std::wstring& proxyUser, const std::wstring& proxyPassword) = 0;
    virtual void onDisconnected(DisconnectReason reason) = 0;
    virtual void onMessage(const Bytes& message) = 0;
    // The proxy as "host:port".
    virtual void onProxyAuthenticationRequired(const std::string& proxy) = 0;
};

// Carries whole messages to and from one address, below the connection controller. Every disconnect and every
// failed attempt is followed by exactly one onDisconnected.
class IConnection : public Delegate<IConnectionDelegate> {
public:
    using DisconnectReason = IConnectionDelegate::DisconnectReason;
    // Gets true when the whole message was taken. May be empty.
    using Completion = std::function<void(bool)>;

    virtual void setHeader(const std::string& name, const std::string& value) = 0;
    virtual void setProxyCredentials(const std::string& proxy, const std::wstring& user,
                                     const std::wstring& password) = 0;

    virtual void connect(const std::string& url) = 0;
    virtual void disconnect() = 0;
    // Whether a server or a proxy refused the last attempt.
    virtual bool wasRefused() const { return false; }
    virtual void setDisconnectReason(DisconnectReason reason) = 0;

    virtual void sendMessage(const Bytes& message, Completion completion) = 0;
    // Whether the last long message is still on its way. Optional messages should wait then: on a slow line
    // they delay all the others.
    virtual bool isBehind() const { return false; }
};

} // namespace common

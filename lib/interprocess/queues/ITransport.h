#pragma once

#include <functional>
#include <memory>
#include <string>

#include "common/events/Delegate.h"
#include "interprocess/queues/IConnection.h"

namespace interprocess {

class ITransport;

class ITransportDelegate {
public:
    virtual ~ITransportDelegate() = default;

    virtual void onDisconnected(ITransport& transport) = 0;
    virtual void onConnected(ITransport& transport) = 0;
    virtual void onListening(ITransport& transport) = 0;
    virtual void onConnectRequest(ITransport& listener, const std::string& name,
                                  std::shared_ptr<const PeerProcess> process) = 0;
    virtual void onMessage(ITransport& transport, const std::string& json) = 0;
    virtual void onSyncMessage(ITransport& transport, const std::string& json) = 0;
};

// Takes messages to one other process.
class ITransport : public common::Delegate<ITransportDelegate> {
public:
    using Result = IConnection::Result;
    using Callback = std::function<void(bool succeeded)>;

    enum class DeliveryMode {
        Unacknowledged,
        // Sent again every second until the other process confirms it. `done` is called after five seconds at
        // the latest.
        Acknowledged,
    };

    virtual void connect(const std::string& peerName, Callback done) = 0;
    virtual void disconnect() = 0;
    virtual void listen() = 0;
    virtual Result send(const std::string& json, DeliveryMode mode, Callback done) = 0;
    virtual bool sendSync(const std::string& json) = 0;
    virtual bool isLinkTo(const PeerProcess& process) = 0;
    virtual std::string localName() const = 0;
    virtual std::string peerName() const = 0;
};

} // namespace interprocess

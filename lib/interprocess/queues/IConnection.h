#pragma once

#include <functional>
#include <memory>
#include <string>

#include "common/events/Delegate.h"
#include "interprocess/queues/IDataLink.h"
#include "interprocess/queues/PeerProcess.h"

namespace interprocess {

class IConnection;

class IConnectionDelegate {
public:
    virtual ~IConnectionDelegate() = default;

    virtual void onDisconnected(IConnection& connection) = 0;
    virtual void onConnected(IConnection& connection) = 0;
    virtual void onListening(IConnection& connection) = 0;
    // One of the client's own processes asks for a link, or asks again for the one it has.
    virtual void onConnectRequest(IConnection& listener, const std::string& name,
                                  std::shared_ptr<const PeerProcess> process) = 0;
    virtual void onData(IConnection& connection, const std::string& json) = 0;
    // The sender has waited until it was here.
    virtual void onSyncData(IConnection& connection, const std::string& json) = 0;
};

// A link to one other process, or the listener that the other processes ask for a link.
class IConnection : public common::Delegate<IConnectionDelegate> {
public:
    using Result = IDataLink::Result;
    using Callback = std::function<void(bool isConnected)>;

    virtual ~IConnection() = default;

    // Calls `done` once: after 7 seconds at the latest, when the other process does not answer.
    virtual void connect(const std::string& name, Callback done) = 0;
    // Tells the other process at once.
    virtual void disconnect() = 0;
    virtual void listen() = 0;
    virtual Result send(const std::string& json) = 0;
    // Returns when the other process has taken it.
    virtual bool sendSync(const std::string& json) = 0;
    // Whether this is a working link to this process. Its request then counts as a sign of life.
    virtual bool isLinkTo(const PeerProcess& process) = 0;
    virtual std::string localName() const = 0;
    // Empty while there is no link.
    virtual std::string peerName() const = 0;
};

} // namespace interprocess

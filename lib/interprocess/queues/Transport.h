#pragma once

#include <chrono>
#include <list>
#include <memory>
#include <string>

#include "common/logging/ILogger.h"
#include "common/tasks/ITaskQueue.h"
#include "interprocess/queues/ITransport.h"

namespace interprocess {

// Puts each message into an envelope with a number, by which the other process can confirm it.
class Transport final : public ITransport, private IConnectionDelegate {
public:
    Transport(std::unique_ptr<IConnection> connection, std::unique_ptr<common::ITaskQueue> queue,
              std::unique_ptr<common::ILogger> logger);
    ~Transport() override;

    // Whether the message fits into a frame once it is wrapped up.
    static bool fits(const std::string& json, const std::string& from, const std::string& to);

    // ITransport
    void connect(const std::string& peerName, Callback done) override;
    void disconnect() override;
    void listen() override;
    Result send(const std::string& json, DeliveryMode mode, Callback done) override;
    bool sendSync(const std::string& json) override;
    bool isLinkTo(const PeerProcess& process) override;
    std::string localName() const override;
    std::string peerName() const override;

private:
    using Clock = std::chrono::steady_clock;

    struct Unconfirmed {
        std::string id;
        std::string envelope;
        Callback done;
        Clock::time_point sentAt;
    };

    bool repeatUnconfirmed();
    // Reads the message. False for a confirmation, and for what can't be read.
    bool open(const std::string& envelope, std::string& json);

    // IConnectionDelegate
    void onDisconnected(IConnection& connection) override;
    void onConnected(IConnection& connection) override;
    void onListening(IConnection& connection) override;
    void onConnectRequest(IConnection& listener, const std::string& name,
                          std::shared_ptr<const PeerProcess> process) override;
    void onData(IConnection& connection, const std::string& envelope) override;
    void onSyncData(IConnection& connection, const std::string& envelope) override;

    const std::unique_ptr<IConnection> _connection;
    const std::unique_ptr<common::ITaskQueue> _queue;
    const std::unique_ptr<common::ILogger> _logger;
    std::list<Unconfirmed> _unconfirmed;
};

} // namespace interprocess

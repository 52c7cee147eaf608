#pragma once

#include <chrono>
#include <string>
#include <unordered_map>

#include <QLocalSocket>
#include <QObject>

#include "common/params/Params.h"
#include "logger-process/CloseListener.h"
#include "logger-process/LogCollector.h"
#include "qt-platform/LocalSocketFrame.h"
#include "qt-platform/UniqueLocalServer.h"

namespace loggerprocess {

// Receives the telemetry events of all processes of the installation. The first main process that connects is
// the owner. The logger process ends when the owner has gone, or when none comes. When the logger process has
// more rights than the customer, the windows' process can't be the owner.
class LocalSocketServer final : public QObject {
public:
    explicit LocalSocketServer(common::Params& params);
    ~LocalSocketServer() override;

private:
    void listen();
    void onNewConnection();
    void onReadyRead(QLocalSocket* client);
    void onEvent(const std::string& event);
    void identifyOwner(const std::string& event, QLocalSocket* client);
    void onDisconnected(QLocalSocket* client);
    void onIdleTimeout();
    void onCloseRequested();
    void broadcastFailedRequest(const std::string& error);
    void end(std::chrono::seconds updaterLimit);

    const bool _simulatesCrash;
    UniqueLocalServer _server;
    struct Client {
        frame::Reader reader;
        bool mayBeOwner;
    };
    std::unordered_map<QLocalSocket*, Client> _clients;
    QLocalSocket* _owner = nullptr;
    bool _isEnding = false;
    LogCollector _collector;
    const CloseListener _closeListener;
};

} // namespace loggerprocess

#pragma once

#include <string>

#include <QLocalServer>

// A QLocalServer that never takes a name from a living server.
class UniqueLocalServer final : public QLocalServer {
public:
    using QLocalServer::QLocalServer;
    ~UniqueLocalServer() override;

    // Clients find the server with connectToServer. The error is AddressInUseError when the name is taken.
    bool listen(const std::string& name);
    // For a name that is in use: clears away what a dead server has left of it, and listens.
    bool listenAfterDead(const std::string& name);
    void close();
};

#pragma once

#include <string>

#include <QLocalServer>

#include "system/ClientProcess.h"

// A QLocalServer that never takes over the name of a running server of the client.
class UniqueLocalServer final : public QLocalServer {
public:
    using QLocalServer::QLocalServer;
    ~UniqueLocalServer() override;

    // Clients connect with connectToServer. The error is AddressInUseError when the name is taken.
    bool listen(const std::string& name);
    // Takes over a name in use, if its server is dead or fails the check, and listens.
    bool listenAfterDead(const std::string& name, const helper::PeerCheck& check);
    void close();

    // The next connection from a process that passes the check, or null. Other connections are closed.
    QLocalSocket* nextAdmitted(const helper::PeerCheck& check);
};

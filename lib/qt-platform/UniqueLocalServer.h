#pragma once

#include <string>

#include <QLocalServer>

#include "system/ClientProcess.h"

// A QLocalServer that never takes a name from a living server of the client's.
class UniqueLocalServer final : public QLocalServer {
public:
    using QLocalServer::QLocalServer;
    ~UniqueLocalServer() override;

    // Clients find the server with connectToServer. The error is AddressInUseError when the name is taken.
    bool listen(const std::string& name);
    // For a name that is in use: clears away what a dead server has left of it, or a stranger has put there,
    // and listens. The check tells a stranger.
    bool listenAfterDead(const std::string& name, const helper::PeerCheck& check);
    void close();

    // The next connection by a process in which the check finds no fault; null when there is none. The others
    // end.
    QLocalSocket* nextAdmitted(const helper::PeerCheck& check);
};

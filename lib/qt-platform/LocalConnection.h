#pragma once

#include <string>

class QLocalSocket;

// Connects to the server of that name on this machine, if the socket is unconnected.
void connectToServer(QLocalSocket& socket, const std::string& serverName);

// Before a socket is destroyed: waits a moment for what was written to get out.
void finishWriting(QLocalSocket& socket);

// Whether the process that made an accepted connection belongs to this installation: it runs an executable
// from the folder of our own, as the system, an administrator or the user of the session.
bool isInstallationProcess(const QLocalSocket& socket);

#pragma once

#include <string>

class QLocalSocket;

// Connects to the server of that name on this machine, if the socket is unconnected.
void connectToServer(QLocalSocket& socket, const std::string& serverName);

// Before a socket is destroyed: waits a moment for what was written to get out.
void finishWriting(QLocalSocket& socket);

// Which process made an accepted connection, for the log.
std::string describeClient(const QLocalSocket& socket);

// Whose process made an accepted connection: the system's, an administrator's or that of the session's user.
bool isPermittedUser(const QLocalSocket& socket);

// Whether the process that made an accepted connection runs an executable from the folder of our own.
bool isInstallationProcess(const QLocalSocket& socket);

#pragma once

#include <string>

#include "windef.h"

class QLocalSocket;

// Connects to the server of that name on this machine, if the socket is unconnected.
void connectToServer(QLocalSocket& socket, const std::string& serverName);

// The name as no other installation has it. A server listens there when a neighbour of the same name has come
// first, and its clients look for it there.
std::string unsharedName(const std::string& serverName);

// Before a socket is destroyed: waits a moment for what was written to get out.
void finishWriting(QLocalSocket& socket);

// The process at the other end: of an accepted connection, and of one that this process has made. 0 when it
// is unknown.
DWORD clientOf(const QLocalSocket& socket);
DWORD serverOf(const QLocalSocket& socket);

// That process, for the log.
std::string describeProcess(DWORD processId);

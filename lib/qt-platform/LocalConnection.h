#pragma once

#include <string>

#include "windef.h"

class QLocalSocket;

// Connects to the server with this name on this computer. Does nothing when the socket is already in use.
void connectToServer(QLocalSocket& socket, const std::string& serverName);

// Extends a name so that no other installation of the client uses the same one.
std::string unsharedName(const std::string& serverName);

// Waits a moment until everything is written. Call it before a socket is destroyed.
void finishWriting(QLocalSocket& socket);

// Also waits a moment until the server has read it. A server refuses a client whose process has ended, since
// it can't find out whose process that was.
void awaitReader(QLocalSocket& socket);

// The process at the other end: the client of an accepted connection, or the server of an outgoing one. 0
// when it is unknown.
DWORD clientOf(const QLocalSocket& socket);
DWORD serverOf(const QLocalSocket& socket);

// Describes a process for the log.
std::string describeProcess(DWORD processId);

#pragma once

#include <string>

#include "qt-platform/ILocalSocket.h"
#include "qt-platform/ILocalSocketServer.h"
#include "qt-platform/QtOwned.h"
#include "system/ClientProcess.h"

class QThread;

// Makes the local sockets and servers of all Qt platforms, on their Qt thread.
QtOwned<ILocalSocket> createLocalSocketOn(QThread* thread, helper::PeerCheck check);
QtOwned<ILocalSocketServer> createLocalSocketServerOn(QThread* thread, const std::string& name,
                                                      helper::PeerCheck check);

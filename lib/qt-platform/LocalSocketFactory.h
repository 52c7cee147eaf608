#pragma once

#include <string>

#include "qt-platform/ILocalSocket.h"
#include "qt-platform/ILocalSocketServer.h"
#include "qt-platform/QtOwned.h"

class QThread;

// What every Qt platform makes for its Qt thread.
QtOwned<ILocalSocket> createLocalSocketOn(QThread* thread);
QtOwned<ILocalSocketServer> createLocalSocketServerOn(QThread* thread, const std::string& name);

#pragma once

#include <string>

#include "qt-platform/ILocalSocket.h"
#include "qt-platform/ILocalSocketServer.h"
#include "qt-platform/QtOwned.h"
#include "system/ClientProcess.h"

class IQtSocketPlugin {
public:
    virtual ~IQtSocketPlugin() = default;

    // The check says who may be at the other end. Whoever has a fault gets nothing, and can't keep the name.
    virtual QtOwned<ILocalSocket> createLocalSocket(helper::PeerCheck check) = 0;
    virtual QtOwned<ILocalSocketServer> createLocalSocketServer(const std::string& name,
                                                                helper::PeerCheck check) = 0;
};

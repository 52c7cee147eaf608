#pragma once

#include <string>

#include "qt-platform/ILocalSocket.h"
#include "qt-platform/ILocalSocketServer.h"
#include "qt-platform/QtOwned.h"
#include "system/ClientProcess.h"

class IQtSocketPlugin {
public:
    virtual ~IQtSocketPlugin() = default;

    // Connects only to processes that pass the check. A process that fails gets no data, and its socket name
    // can be taken over.
    virtual QtOwned<ILocalSocket> createLocalSocket(helper::PeerCheck check) = 0;
    virtual QtOwned<ILocalSocketServer> createLocalSocketServer(const std::string& name,
                                                                helper::PeerCheck check) = 0;
};

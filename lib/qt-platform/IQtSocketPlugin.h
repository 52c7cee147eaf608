#pragma once

#include <string>

#include "qt-platform/ILocalSocket.h"
#include "qt-platform/ILocalSocketServer.h"
#include "qt-platform/QtOwned.h"

class IQtSocketPlugin {
public:
    virtual ~IQtSocketPlugin() = default;

    virtual QtOwned<ILocalSocket> createLocalSocket() = 0;
    virtual QtOwned<ILocalSocketServer> createLocalSocketServer(const std::string& name) = 0;
};

#pragma once

#include "qt-platform/IIpcQtSocketPlugin.h"

// The implementation for all Qt platforms.
class IpcQtSocketPlugin : public IIpcQtSocketPlugin {
public:
    void initThread(QThread* mainThread) override;

    QtOwned<IIpcLocalSocket> createIpcLocalSocket(const std::string& name, const std::string& target,
                                                  IIpcLocalSocket::EventHandler targetHandler) const override;
    QtOwned<IIpcLocalServer> createIpcLocalServer(
        const std::string& name, IIpcLocalServer::NewConnectionHandler newConnectionHandler) const override;

private:
    QThread* _mainThread = nullptr;
};

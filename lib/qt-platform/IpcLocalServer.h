#pragma once

#include <atomic>
#include <string>

#include <QObject>

#include "qt-platform/Handler.h"
#include "qt-platform/IIpcLocalServer.h"
#include "qt-platform/UniqueLocalServer.h"

class IpcLocalServer final : public QObject, public IIpcLocalServer {
public:
    static QtOwned<IIpcLocalServer> create(const std::string& name, QThread* thread,
                                           NewConnectionHandler handler);

    void setNewConnectionHandler(NewConnectionHandler handler) override;
    void disable() override;
    void requestDelete() override;

private:
    IpcLocalServer(std::string name, NewConnectionHandler handler);

    // Runs on the Qt thread.
    void internalListen();
    void onNewConnection();

    const std::string _name;
    UniqueLocalServer _server{this};
    Handler<QtOwned<IIpcLocalSocket>> _newConnectionHandler;
    std::atomic<bool> _enabled{true};
};

#include "qt-platform/IpcQtSocketPlugin.h"

#include <boost/assert.hpp>

#include "qt-platform/IpcLocalServer.h"
#include "qt-platform/IpcLocalSocket.h"

void IpcQtSocketPlugin::initThread(QThread* mainThread) {
    BOOST_ASSERT_MSG(_mainThread == nullptr || mainThread == _mainThread, "invalid thread initialization");
    _mainThread = mainThread;
}

QtOwned<IIpcLocalSocket> IpcQtSocketPlugin::createIpcLocalSocket(
    const std::string& name, const std::string& target, IIpcLocalSocket::EventHandler targetHandler) const {
    BOOST_ASSERT_MSG(_mainThread, "createIpcLocalSocket should be created in a real thread");
    return IpcLocalSocket::connectTo(name, target, _mainThread, std::move(targetHandler));
}

QtOwned<IIpcLocalServer> IpcQtSocketPlugin::createIpcLocalServer(
    const std::string& name, IIpcLocalServer::NewConnectionHandler newConnectionHandler) const {
    BOOST_ASSERT_MSG(_mainThread, "createIpcLocalServer should be created in a real thread");
    return IpcLocalServer::create(name, _mainThread, std::move(newConnectionHandler));
}

#include "qt-platform/LocalSocketFactory.h"

#include "qt-platform/LocalSocket.h"
#include "qt-platform/LocalSocketServer.h"

namespace {

template <typename Interface, typename Object>
QtOwned<Interface> ownWithHandler(Object* object) {
    return {object, [object](Interface*) {
                object->clearMessageHandler();
                object->deleteLater();
            }};
}

} // namespace

QtOwned<ILocalSocket> createLocalSocketOn(QThread* thread, helper::PeerCheck check) {
    return ownWithHandler<ILocalSocket>(new LocalSocket(thread, std::move(check)));
}

QtOwned<ILocalSocketServer> createLocalSocketServerOn(QThread* thread, const std::string& name,
                                                      helper::PeerCheck check) {
    return ownWithHandler<ILocalSocketServer>(new LocalSocketServer(thread, name, std::move(check)));
}

#include "qt-platform/UniqueLocalServer.h"

#include <QFile>
#include <QLocalSocket>
#include <QLockFile>

#include "platform/state/PipePath.h"

namespace {

constexpr int lockLimitMs = 5000;
constexpr int answerLimitMs = 1000;

QString pathOf(const std::string& name) {
    return QFile::decodeName(platform::pipePath(name).c_str());
}

// Held by who removes a name, so that nobody removes that of a server which has come meanwhile.
class NameLock {
public:
    explicit NameLock(const QString& path) : _file(path + ".lock") { _file.tryLock(lockLimitMs); }

private:
    QLockFile _file;
};

bool isRefused(const QString& path) {
    QLocalSocket probe;
    probe.connectToServer(path);
    return !probe.waitForConnected(answerLimitMs) && probe.error() == QLocalSocket::ConnectionRefusedError;
}

} // namespace

UniqueLocalServer::~UniqueLocalServer() {
    close();
}

bool UniqueLocalServer::listen(const std::string& name) {
    return QLocalServer::listen(pathOf(name));
}

bool UniqueLocalServer::listenAfterDead(const std::string& name) {
    const auto path = pathOf(name);
    const NameLock lock(path);
    return isRefused(path) && removeServer(path) && QLocalServer::listen(path);
}

void UniqueLocalServer::close() {
    if (!isListening()) return;
    const NameLock lock(fullServerName());
    QLocalServer::close();
}

#include "qt-platform/UniqueLocalServer.h"

#include <QFile>
#include <QFileInfo>
#include <QLocalSocket>
#include <QLockFile>
#include <QLoggingCategory>

#include "platform/state/PipePath.h"
#include "qt-platform/LocalConnection.h"

namespace {

Q_LOGGING_CATEGORY(category, "LocalServer")

constexpr int lockLimitMs = 5000;
constexpr int answerLimitMs = 1000;

QString pathOf(const std::string& name) {
    return QFile::decodeName(platform::pipePath(name).c_str());
}

// Locks a name while a dead server's name is removed. Without it, the name of a new server could be removed.
class NameLock {
public:
    explicit NameLock(const QString& path) : _file(path + ".lock") { _file.tryLock(lockLimitMs); }

private:
    QLockFile _file;
};

// The process that listens under the name, or 0.
DWORD holderOf(const QString& path) {
    QLocalSocket probe;
    probe.connectToServer(path);
    return probe.waitForConnected(answerLimitMs) ? serverOf(probe) : 0;
}

} // namespace

UniqueLocalServer::~UniqueLocalServer() {
    close();
}

bool UniqueLocalServer::listen(const std::string& name) {
    return QLocalServer::listen(pathOf(name));
}

bool UniqueLocalServer::listenAfterDead(const std::string& name, const helper::PeerCheck& check) {
    const auto path = pathOf(name);
    const NameLock lock(path);
    const auto holder = holderOf(path);
    return (holder == 0 || !check(holder).empty()) && removeServer(path) && QLocalServer::listen(path);
}

void UniqueLocalServer::close() {
    if (!isListening()) return;
    const auto path = fullServerName(), kept = path + ".kept";
    const NameLock lock(path);
    // Qt removes the name, even when another server has taken it over meanwhile.
    const bool isOurs = holderOf(path) == GetCurrentProcessId();
    if (!isOurs) QFile::rename(path, kept);
    QLocalServer::close();
    if (!isOurs) QFile::rename(kept, path);
}

QLocalSocket* UniqueLocalServer::nextAdmitted(const helper::PeerCheck& check) {
    while (auto* const connection = nextPendingConnection()) {
        const auto client = clientOf(*connection);
        const auto fault = check(client);
        if (fault.empty()) return connection;
        qCWarning(category, "Refused a connection to %s by %s: %s",
                  qPrintable(QFileInfo(serverName()).fileName()), describeProcess(client).c_str(),
                  fault.c_str());
        delete connection;
    }
    return nullptr;
}

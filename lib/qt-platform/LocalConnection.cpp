#include "qt-platform/LocalConnection.h"

#include <QDeadlineTimer>
#include <QFile>
#include <QLocalSocket>

#include "common/Folders.h"
#include "platform/state/PipePath.h"
#include "platform/system/NamedPipe.h"
#include "system/SessionProcesses.h"
#include "windows.h"

namespace {

constexpr int lastWriteLimitMs = 1000;

} // namespace

void connectToServer(QLocalSocket& socket, const std::string& serverName) {
    if (socket.state() != QLocalSocket::UnconnectedState) return;
    socket.connectToServer(QFile::decodeName(platform::pipePath(serverName).c_str()));
}

std::string unsharedName(const std::string& serverName) {
    const auto folder = common::util::getModuleDirectory().string();
    return serverName + '~' + std::to_string(std::hash<std::string>()(folder));
}

void finishWriting(QLocalSocket& socket) {
    const QDeadlineTimer limit(lastWriteLimitMs);
    while (socket.bytesToWrite() > 0 && socket.waitForBytesWritten(static_cast<int>(limit.remainingTime()))) {
        continue;
    }
}

void awaitReader(QLocalSocket& socket) {
    finishWriting(socket);
    const QDeadlineTimer limit(lastWriteLimitMs);
    while (!platform::isRead(static_cast<int>(socket.socketDescriptor())) && !limit.hasExpired()) Sleep(1);
}

DWORD clientOf(const QLocalSocket& socket) {
    ULONG processId = 0;
    GetNamedPipeClientProcessId(reinterpret_cast<HANDLE>(socket.socketDescriptor()), &processId);
    return processId;
}

DWORD serverOf(const QLocalSocket& socket) {
    ULONG processId = 0;
    GetNamedPipeServerProcessId(reinterpret_cast<HANDLE>(socket.socketDescriptor()), &processId);
    return processId;
}

std::string describeProcess(DWORD processId) {
    return "process " + std::to_string(processId) + ", " +
           common::wts::GetProcessImagePath(processId).string();
}

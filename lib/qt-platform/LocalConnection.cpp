#include "qt-platform/LocalConnection.h"

#include <QDeadlineTimer>
#include <QFile>
#include <QLocalSocket>

#include "common/Folders.h"
#include "common/ScopedHandle.h"
#include "platform/state/PipePath.h"
#include "system/SessionProcesses.h"
#include "system/SessionQuery.h"
#include "system/Users.h"
#include "windows.h"

using common::wts::querySession;

namespace {

constexpr int lastWriteLimitMs = 1000;

// 0 when it is unknown.
DWORD clientOf(const QLocalSocket& socket) {
    ULONG processId = 0;
    GetNamedPipeClientProcessId(reinterpret_cast<HANDLE>(socket.socketDescriptor()), &processId);
    return processId;
}

} // namespace

void connectToServer(QLocalSocket& socket, const std::string& serverName) {
    if (socket.state() != QLocalSocket::UnconnectedState) return;
    socket.connectToServer(QFile::decodeName(platform::pipePath(serverName).c_str()));
}

void finishWriting(QLocalSocket& socket) {
    const QDeadlineTimer limit(lastWriteLimitMs);
    while (socket.bytesToWrite() > 0 && socket.waitForBytesWritten(static_cast<int>(limit.remainingTime()))) {
        continue;
    }
}

std::string describeClient(const QLocalSocket& socket) {
    const auto client = clientOf(socket);
    return "process " + std::to_string(client) + ", " + common::wts::GetProcessImagePath(client).string();
}

bool isPermittedUser(const QLocalSocket& socket) {
    const auto client = clientOf(socket);
    DWORD ownSession = 0;
    DWORD session = 0;
    if (!ProcessIdToSessionId(GetCurrentProcessId(), &ownSession) ||
        !ProcessIdToSessionId(client, &session)) {
        return false;
    }
    if (session == ownSession) return true;
    // A service has no user in its own session; it serves those whose sessions are in use.
    if (ownSession == 0 && querySession<WTS_CONNECTSTATE_CLASS>(session, WTSConnectState) == WTSActive)
        return true;

    const common::ScopedHandle process(OpenProcess(PROCESS_QUERY_LIMITED_INFORMATION, FALSE, client));
    common::ScopedHandle token;
    return OpenProcessToken(process.get(), TOKEN_QUERY, token.receive()) &&
           common::util::isUserAdmin(token.get());
}

bool isInstallationProcess(const QLocalSocket& socket) {
    return common::wts::GetProcessImagePath(clientOf(socket)).parent_path() ==
           common::util::getModuleDirectory();
}

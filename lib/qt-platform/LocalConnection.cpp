#include "qt-platform/LocalConnection.h"

#include <QDeadlineTimer>
#include <QFile>
#include <QLocalSocket>

#include "PipePath.h"
#include "common/Folders.h"
#include "common/ScopedHandle.h"
#include "system/SessionProcesses.h"
#include "system/SessionQuery.h"
#include "system/Users.h"
#include "windows.h"

using common::wts::querySession;

namespace {

constexpr int LastWriteLimitMs = 1000;

// Whether the process acts for somebody whom the servers are meant for.
bool hasAccess(DWORD processId) {
    DWORD ownSession = 0;
    DWORD session = 0;
    if (!ProcessIdToSessionId(GetCurrentProcessId(), &ownSession) ||
        !ProcessIdToSessionId(processId, &session)) {
        return false;
    }
    if (session == ownSession) return true;
    // A service has no user in its own session; it serves those whose sessions are in use.
    if (ownSession == 0 && querySession<WTS_CONNECTSTATE_CLASS>(session, WTSConnectState) == WTSActive)
        return true;

    const common::ScopedHandle process(OpenProcess(PROCESS_QUERY_LIMITED_INFORMATION, FALSE, processId));
    common::ScopedHandle token;
    return OpenProcessToken(process.get(), TOKEN_QUERY, token.receive()) &&
           common::util::isUserAdmin(token.get());
}

} // namespace

void connectToServer(QLocalSocket& socket, const std::string& serverName) {
    if (socket.state() != QLocalSocket::UnconnectedState) return;
    socket.connectToServer(QFile::decodeName(platform::pipePath(serverName).c_str()));
}

void finishWriting(QLocalSocket& socket) {
    const QDeadlineTimer limit(LastWriteLimitMs);
    while (socket.bytesToWrite() > 0 && socket.waitForBytesWritten(static_cast<int>(limit.remainingTime()))) {
        continue;
    }
}

bool isInstallationProcess(const QLocalSocket& socket) {
    ULONG processId = 0;
    if (!GetNamedPipeClientProcessId(reinterpret_cast<HANDLE>(socket.socketDescriptor()), &processId))
        return false;
    return common::wts::GetProcessImagePath(processId).parent_path() == common::util::getModuleDirectory() &&
           hasAccess(processId);
}

#include "platform/system/NamedPipe.h"

#include <poll.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>

#include "namedpipeapi.h"
#include "winbase.h"

namespace {

// The peer may have ended, and its process id may belong to another process now.
bool isPeerThere(int socket) {
    // SO_PEERPIDFD, which is missing in older headers.
    constexpr int peerDescriptor = 77;
    int process = -1;
    socklen_t size = sizeof process;
    // An older kernel does not support it either.
    if (getsockopt(socket, SOL_SOCKET, peerDescriptor, &process, &size) != 0) return errno == ENOPROTOOPT;
    pollfd end{process, POLLIN, 0};
    const bool isThere = poll(&end, 1, 0) == 0;
    close(process);
    return isThere;
}

} // namespace

bool platform::isRead(int socket) {
    int unread = 0;
    return ioctl(socket, TIOCOUTQ, &unread) != 0 || unread == 0;
}

BOOL GetNamedPipeClientProcessId(HANDLE pipe, ULONG* processId) {
    ucred peer{};
    socklen_t size = sizeof peer;
    const auto socket = static_cast<int>(reinterpret_cast<LONG_PTR>(pipe));
    if (!processId || getsockopt(socket, SOL_SOCKET, SO_PEERCRED, &peer, &size) != 0 || peer.pid <= 0 ||
        !isPeerThere(socket)) {
        SetLastError(processId ? ERROR_INVALID_HANDLE : ERROR_INVALID_PARAMETER);
        return FALSE;
    }
    *processId = static_cast<ULONG>(peer.pid);
    return TRUE;
}

// The host has one answer for each end: the process at the other end.
BOOL GetNamedPipeServerProcessId(HANDLE pipe, ULONG* processId) {
    return GetNamedPipeClientProcessId(pipe, processId);
}

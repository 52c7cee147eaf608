#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>

#include "namedpipeapi.h"
#include "winbase.h"

namespace {

// Whoever it was may have gone, and their number be another's by now.
bool isPeerThere(int socket) {
    // SO_PEERPIDFD, which older headers lack.
    constexpr int peerDescriptor = 77;
    int process = -1;
    socklen_t size = sizeof process;
    // Nor does an older kernel know it.
    if (getsockopt(socket, SOL_SOCKET, peerDescriptor, &process, &size) != 0) return errno == ENOPROTOOPT;
    pollfd end{process, POLLIN, 0};
    const bool isThere = poll(&end, 1, 0) == 0;
    close(process);
    return isThere;
}

} // namespace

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

// The host keeps one answer for each end: who is at the other.
BOOL GetNamedPipeServerProcessId(HANDLE pipe, ULONG* processId) {
    return GetNamedPipeClientProcessId(pipe, processId);
}

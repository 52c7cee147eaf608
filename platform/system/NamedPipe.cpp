#include <sys/socket.h>

#include "namedpipeapi.h"
#include "winbase.h"

BOOL GetNamedPipeClientProcessId(HANDLE pipe, ULONG* processId) {
    ucred peer{};
    socklen_t size = sizeof peer;
    const auto socket = static_cast<int>(reinterpret_cast<LONG_PTR>(pipe));
    if (!processId || getsockopt(socket, SOL_SOCKET, SO_PEERCRED, &peer, &size) != 0 || peer.pid <= 0) {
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

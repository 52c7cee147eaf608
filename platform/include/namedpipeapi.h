#pragma once

// Who is at the other end of a local socket.
// Real.

#include "windef.h"

// `pipe` is the descriptor of a local socket: of an accepted one for the process that made the connection,
// and of a connected one for the process that listens.
BOOL GetNamedPipeClientProcessId(HANDLE pipe, ULONG* processId);
BOOL GetNamedPipeServerProcessId(HANDLE pipe, ULONG* processId);

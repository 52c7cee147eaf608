#pragma once

// The process at the other end of a local socket.
// Real.

#include "windef.h"

// `pipe` is the descriptor of a local socket. Use the first function for an accepted socket, and the second
// one for an outgoing connection.
BOOL GetNamedPipeClientProcessId(HANDLE pipe, ULONG* processId);
BOOL GetNamedPipeServerProcessId(HANDLE pipe, ULONG* processId);

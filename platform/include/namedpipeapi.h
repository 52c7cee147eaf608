#pragma once

// Who is at the other end of a local socket.
// Real.

#include "windef.h"

// `pipe` is the descriptor of an accepted local socket. The answer is the process that made the connection.
BOOL GetNamedPipeClientProcessId(HANDLE pipe, ULONG* processId);

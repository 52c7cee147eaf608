#include <unistd.h>

#include "processthreadsapi.h"

DWORD GetCurrentProcessId() {
    return static_cast<DWORD>(getpid());
}
DWORD GetCurrentThreadId() {
    return static_cast<DWORD>(gettid());
}

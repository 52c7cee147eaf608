/*
 * Answers the Windows calls about the current process and thread with their Linux counterparts.
 */
#include <pthread.h>
#include <unistd.h>

#include "processthreadsapi.h"
#include "text/Text.h"

DWORD GetCurrentProcessId() {
    return static_cast<DWORD>(getpid());
}
DWORD GetCurrentThreadId() {
    return static_cast<DWORD>(gettid());
}

HANDLE GetCurrentThread() {
    return reinterpret_cast<HANDLE>(~ULONG_PTR{1});
}

LONG SetThreadDescription(HANDLE, LPCWSTR name) {
    // Linux takes at most 16 bytes with the closing zero, and refuses a longer name.
    constexpr std::size_t longest = 15;
    const auto text = text::toUtf8(name).substr(0, longest);
    return pthread_setname_np(pthread_self(), text.c_str()) == 0 ? 0 : -1;
}

#include <atomic>
#include <cstdlib>

#include "objbase.h"

void CoTaskMemFree(void* memory) {
    std::free(memory);
}

HRESULT CoInitializeSecurity(void*, LONG, void*, void*, DWORD, DWORD, void*, DWORD, void*) {
    static std::atomic_flag done = ATOMIC_FLAG_INIT;
    return done.test_and_set() ? RPC_E_TOO_LATE : S_OK;
}

#pragma once

// The parts of COM that the client needs: it initialises threads and creates objects.
// Simulated: objects live in this process, so the security calls have no effect.

#include <atomic>

#include "guiddef.h"
#include "winerror.h"

class IUnknown {
public:
    virtual ~IUnknown() = default;

    ULONG AddRef() { return ++_references; }
    ULONG Release() {
        const ULONG left = --_references;
        if (left == 0) delete this;
        return left;
    }
    // Returns another interface of the same object, with a reference of its own.
    template <typename Interface>
    HRESULT QueryInterface(Interface** other) {
        *other = dynamic_cast<Interface*>(this);
        if (!*other) return static_cast<HRESULT>(0x80004002); // E_NOINTERFACE
        AddRef();
        return S_OK;
    }

private:
    std::atomic<ULONG> _references = 1;
};

// Each successful call needs one CoUninitialize on the same thread.
HRESULT CoInitialize(void* reserved);
void CoUninitialize();

constexpr DWORD CLSCTX_INPROC_SERVER = 1;
HRESULT CoCreateInstance(const GUID& classId, IUnknown* outer, DWORD context, const GUID& interfaceId,
                         void** object);

constexpr DWORD RPC_C_AUTHN_WINNT = 10;
constexpr DWORD RPC_C_AUTHZ_NONE = 0;
constexpr DWORD RPC_C_AUTHN_LEVEL_DEFAULT = 0;
constexpr DWORD RPC_C_AUTHN_LEVEL_CALL = 3;
constexpr DWORD RPC_C_IMP_LEVEL_IMPERSONATE = 3;
constexpr DWORD EOAC_NONE = 0;

// Returns RPC_E_TOO_LATE at the second call in a process.
HRESULT CoInitializeSecurity(void* descriptor, LONG serviceCount, void* services, void* reserved,
                             DWORD authenticationLevel, DWORD impersonationLevel, void* authenticationList,
                             DWORD capabilities, void* reservedToo);
HRESULT CoSetProxyBlanket(IUnknown* proxy, DWORD authentication, DWORD authorization, LPCWSTR principal,
                          DWORD authenticationLevel, DWORD impersonationLevel, void* identity,
                          DWORD capabilities);

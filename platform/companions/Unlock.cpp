// The credential provider that the agent installs for the logon screen.
//
// The machine's logon screen has no picture and loads no providers. So this one can be installed, registered
// and loaded, but Windows does not use it. The tools program loads it directly to sign a user in.

#include "guiddef.h"
#include "platform/machine/LogonScreen.h"
#include "platform/state/Database.h"
#include "winerror.h"

extern "C" {

[[gnu::visibility("default")]] HRESULT DllGetClassObject(const GUID&, const GUID&, void** object) {
    constexpr auto classNotAvailable = static_cast<HRESULT>(0x80040111);
    *object = nullptr;
    return classNotAvailable;
}

// No object of this module is ever in use.
[[gnu::visibility("default")]] HRESULT DllCanUnloadNow() {
    return S_OK;
}

// Returns an error code.
[[gnu::visibility("default")]] DWORD SubmitCredentials(LPCWSTR domain, LPCWSTR user, LPCWSTR password) {
    return platform::database::errorCodeOf(
        [&] { return platform::enterCredentials(domain, user, password); });
}
}

// The credential provider that the agent installs for the logon screen.
//
// The machine's logon screen has no picture: `machine sign-in` plays who types there, and the system loads no
// providers. So this one can be installed, registered and loaded, and offers its loader nothing.

#include "guiddef.h"
#include "winerror.h"

extern "C" {

[[gnu::visibility("default")]] HRESULT DllGetClassObject(const GUID&, const GUID&, void** object) {
    constexpr auto classNotAvailable = static_cast<HRESULT>(0x80040111);
    *object = nullptr;
    return classNotAvailable;
}

// Nothing of it is ever in use.
[[gnu::visibility("default")]] HRESULT DllCanUnloadNow() {
    return S_OK;
}
}

#include "platform/state/Settings.h"
#include "wininet.h"

BOOL InternetGetConnectedState(DWORD* flags, DWORD) {
    *flags = platform::setting("network") == "on" ? INTERNET_CONNECTION_LAN : 0;
    return *flags != 0;
}

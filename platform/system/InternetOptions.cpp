#include <cstring>

#include "platform/state/Settings.h"
#include "platform/system/Errors.h"
#include "platform/system/ProxySettings.h"
#include "winerror.h"
#include "wininet.h"

BOOL InternetQueryOptionA(HINTERNET, DWORD option, void* buffer, DWORD*) {
    if (option != INTERNET_OPTION_PER_CONNECTION_OPTION) return platform::succeeded(ERROR_INVALID_PARAMETER);
    const auto settings = platform::readProxySettings();
    const auto& list = *static_cast<INTERNET_PER_CONN_OPTION_LISTA*>(buffer);
    for (DWORD i = 0; i < list.dwOptionCount; ++i) {
        auto& [which, value] = list.pOptions[i];
        switch (which) {
            case INTERNET_PER_CONN_FLAGS:
                value.dwValue = PROXY_TYPE_DIRECT | (settings.enabled ? PROXY_TYPE_PROXY : 0);
                break;
            case INTERNET_PER_CONN_PROXY_SERVER:
                value.pszValue = settings.server.empty() ? nullptr : strdup(settings.server.c_str());
                break;
            default:
                return platform::succeeded(ERROR_INVALID_PARAMETER);
        }
    }
    return TRUE;
}

BOOL InternetGetConnectedState(DWORD* flags, DWORD) {
    *flags = platform::setting("network") == "on" ? INTERNET_CONNECTION_LAN : 0;
    return *flags != 0;
}

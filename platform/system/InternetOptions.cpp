#include <cstring>
#include <string>

#include "platform/system/Errors.h"
#include "winerror.h"
#include "wininet.h"
#include "winreg.h"

namespace {

constexpr auto settingsKey = L"Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings";

struct ProxySettings {
    DWORD enabled = 0;
    std::string server;
};

ProxySettings readSettings() {
    ProxySettings settings;
    HKEY user = nullptr, key = nullptr;
    if (RegOpenCurrentUser(KEY_READ, &user) != ERROR_SUCCESS) return settings;
    const bool isOpen = RegOpenKeyExW(user, settingsKey, 0, KEY_QUERY_VALUE, &key) == ERROR_SUCCESS;
    RegCloseKey(user);
    if (!isOpen) return settings;

    DWORD size = sizeof(settings.enabled);
    RegQueryValueExA(key, "ProxyEnable", nullptr, nullptr, reinterpret_cast<BYTE*>(&settings.enabled), &size);
    size = 0;
    RegQueryValueExA(key, "ProxyServer", nullptr, nullptr, nullptr, &size);
    settings.server.resize(size);
    RegQueryValueExA(key, "ProxyServer", nullptr, nullptr, reinterpret_cast<BYTE*>(settings.server.data()),
                     &size);
    settings.server.resize(std::strlen(settings.server.c_str()));
    RegCloseKey(key);
    return settings;
}

} // namespace

BOOL InternetQueryOptionA(HINTERNET, DWORD option, void* buffer, DWORD*) {
    if (option != INTERNET_OPTION_PER_CONNECTION_OPTION) return platform::succeeded(ERROR_INVALID_PARAMETER);
    const auto settings = readSettings();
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

/*
 * Reads the proxy settings from the registry of the calling user. If the user's root or the
 * settings key can't be opened, the result keeps its defaults: disabled, with empty texts.
 */
#include "platform/system/ProxySettings.h"

#include <cstring>

#include "winerror.h"
#include "winreg.h"

namespace platform {
namespace {

constexpr auto settingsKey = L"Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings";

std::string readText(HKEY key, const char* name) {
    DWORD size = 0;
    // The first call asks for the size, and the second fills a buffer of that size.
    RegQueryValueExA(key, name, nullptr, nullptr, nullptr, &size);
    std::string text(size, '\0');
    RegQueryValueExA(key, name, nullptr, nullptr, reinterpret_cast<BYTE*>(text.data()), &size);
    // The size can include the final zero, which must not become part of the string.
    text.resize(std::strlen(text.c_str()));
    return text;
}

} // namespace

ProxySettings readProxySettings() {
    ProxySettings settings;
    HKEY user = nullptr, key = nullptr;
    if (RegOpenCurrentUser(KEY_READ, &user) != ERROR_SUCCESS) return settings;
    const bool isOpen = RegOpenKeyExW(user, settingsKey, 0, KEY_QUERY_VALUE, &key) == ERROR_SUCCESS;
    // The opened subkey has a handle of its own, so the root can be closed at once, also on
    // failure.
    RegCloseKey(user);
    if (!isOpen) return settings;

    DWORD size = sizeof(settings.enabled);
    RegQueryValueExA(key, "ProxyEnable", nullptr, nullptr, reinterpret_cast<BYTE*>(&settings.enabled), &size);
    settings.server = readText(key, "ProxyServer");
    settings.bypass = readText(key, "ProxyOverride");
    settings.script = readText(key, "AutoConfigURL");
    RegCloseKey(key);
    return settings;
}

} // namespace platform

#pragma once

#include <stdexcept>
#include <string>

#include "common/RegKey.h"
#include "winreg.h"

// Sets the proxy of the machine's user, and the addresses without a proxy.
inline void setUserProxy(const std::string& server, DWORD isEnabled = 1, const std::string& exceptions = {}) {
    common::util::RegKey user, key;
    if (RegOpenCurrentUser(KEY_ALL_ACCESS, user.receive()) != ERROR_SUCCESS ||
        RegCreateKeyExW(user.get(), L"Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings", 0,
                        nullptr, REG_OPTION_NON_VOLATILE, KEY_ALL_ACCESS, nullptr, key.receive(),
                        nullptr) != ERROR_SUCCESS) {
        throw std::runtime_error("the machine's user has no settings for a proxy");
    }
    const auto setText = [&](const wchar_t* name, const std::string& value) {
        const std::wstring text(value.begin(), value.end());
        RegSetValueExW(key.get(), name, 0, REG_SZ, reinterpret_cast<const BYTE*>(text.c_str()),
                       static_cast<DWORD>((text.size() + 1) * sizeof(wchar_t)));
    };
    RegSetValueExW(key.get(), L"ProxyEnable", 0, REG_DWORD, reinterpret_cast<const BYTE*>(&isEnabled),
                   sizeof(isEnabled));
    setText(L"ProxyServer", server);
    setText(L"ProxyOverride", exceptions);
}

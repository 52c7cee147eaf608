#pragma once

// Finds the proxy for an address.
// Simulated: the settings are the values "ProxyEnable", "ProxyServer", "ProxyOverride" and "AutoConfigURL" in
// the user's registry. The search for a proxy in the network fails, and so do proxy scripts.

#include "wininet.h"

constexpr DWORD WINHTTP_ACCESS_TYPE_DEFAULT_PROXY = 0;

HINTERNET WinHttpOpen(LPCWSTR agent, DWORD accessType, LPCWSTR proxy, LPCWSTR bypass, DWORD flags);
BOOL WinHttpCloseHandle(HINTERNET session);

// Release the texts with GlobalFree. Missing values are null.
struct WINHTTP_CURRENT_USER_IE_PROXY_CONFIG {
    BOOL fAutoDetect;
    LPWSTR lpszAutoConfigUrl;
    LPWSTR lpszProxy;
    LPWSTR lpszProxyBypass;
};
BOOL WinHttpGetIEProxyConfigForCurrentUser(WINHTTP_CURRENT_USER_IE_PROXY_CONFIG* config);

constexpr DWORD WINHTTP_AUTOPROXY_AUTO_DETECT = 0x1;
constexpr DWORD WINHTTP_AUTOPROXY_CONFIG_URL = 0x2;
constexpr DWORD WINHTTP_AUTO_DETECT_TYPE_DHCP = 0x1;
constexpr DWORD WINHTTP_AUTO_DETECT_TYPE_DNS_A = 0x2;
constexpr DWORD ERROR_WINHTTP_AUTODETECTION_FAILED = 12180;

struct WINHTTP_AUTOPROXY_OPTIONS {
    DWORD dwFlags;
    DWORD dwAutoDetectFlags;
    LPCWSTR lpszAutoConfigUrl;
    void* lpvReserved;
    DWORD dwReserved;
    BOOL fAutoLogonIfChallenged;
};
struct WINHTTP_PROXY_INFO {
    DWORD dwAccessType;
    LPWSTR lpszProxy;
    LPWSTR lpszProxyBypass;
};
BOOL WinHttpGetProxyForUrl(HINTERNET session, LPCWSTR url, WINHTTP_AUTOPROXY_OPTIONS* options,
                           WINHTTP_PROXY_INFO* info);

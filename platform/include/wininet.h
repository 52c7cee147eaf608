#pragma once

// The proxy that the user has set for the system, and whether there is a network.
// Simulated: the values "ProxyEnable" and "ProxyServer" in the user's part of the registry, where Windows
// keeps them; the network is the machine's setting of that name.

#include "windef.h"

using HINTERNET = void*;

constexpr DWORD INTERNET_OPTION_PER_CONNECTION_OPTION = 75;

constexpr DWORD INTERNET_PER_CONN_FLAGS = 1;
constexpr DWORD INTERNET_PER_CONN_PROXY_SERVER = 2;

constexpr DWORD PROXY_TYPE_DIRECT = 0x1;
constexpr DWORD PROXY_TYPE_PROXY = 0x2;

struct INTERNET_PER_CONN_OPTIONA {
    DWORD dwOption;
    union {
        DWORD dwValue;
        // Released with GlobalFree.
        LPSTR pszValue;
    } Value;
};
struct INTERNET_PER_CONN_OPTION_LISTA {
    DWORD dwSize;
    LPSTR pszConnection;
    DWORD dwOptionCount;
    DWORD dwOptionError;
    INTERNET_PER_CONN_OPTIONA* pOptions;
};

BOOL InternetQueryOptionA(HINTERNET session, DWORD option, void* buffer, DWORD* size);

constexpr DWORD INTERNET_CONNECTION_LAN = 0x02;
BOOL InternetGetConnectedState(DWORD* flags, DWORD reserved);

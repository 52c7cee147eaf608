#pragma once

// Whether there is a network.
// Simulated: the machine's setting of that name.

#include "windef.h"

using HINTERNET = void*;

constexpr DWORD INTERNET_CONNECTION_LAN = 0x02;
BOOL InternetGetConnectedState(DWORD* flags, DWORD reserved);

#pragma once

// Whether there is a network.
// Simulated: a setting of the machine.

#include "windef.h"

using HINTERNET = void*;

constexpr DWORD INTERNET_CONNECTION_LAN = 0x02;
BOOL InternetGetConnectedState(DWORD* flags, DWORD reserved);

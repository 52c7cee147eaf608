#pragma once

// The few process-wide services of COM.
// Simulated: there is nothing behind them to protect.

#include "winerror.h"

void CoTaskMemFree(void* memory);

constexpr DWORD RPC_C_AUTHN_LEVEL_DEFAULT = 0;
constexpr DWORD RPC_C_IMP_LEVEL_IMPERSONATE = 3;
constexpr DWORD EOAC_NONE = 0;

// RPC_E_TOO_LATE when the process has done it before.
HRESULT CoInitializeSecurity(void* descriptor, LONG serviceCount, void* services, void* reserved,
                             DWORD authenticationLevel, DWORD impersonationLevel, void* authenticationList,
                             DWORD capabilities, void* reservedToo);

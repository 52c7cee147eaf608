#pragma once

// Network adapters.
// Real: the host's hardware, and its loopback adapter.

#include "winerror.h"

constexpr DWORD MAX_ADAPTER_ADDRESS_LENGTH = 8;

struct IP_ADAPTER_ADDRESSES {
    IP_ADAPTER_ADDRESSES* Next;
    BYTE PhysicalAddress[MAX_ADAPTER_ADDRESS_LENGTH];
    DWORD PhysicalAddressLength;
    LPWSTR Description;
};

// The list lies in the buffer. When it does not fit, `size` receives what is needed.
ULONG GetAdaptersAddresses(ULONG family, ULONG flags, void* reserved, IP_ADAPTER_ADDRESSES* addresses,
                           ULONG* size);

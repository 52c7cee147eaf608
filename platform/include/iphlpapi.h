#pragma once

// Network adapters.
// Real: the host's hardware adapters and its loopback adapter.

#include "winerror.h"

constexpr DWORD MAX_ADAPTER_ADDRESS_LENGTH = 8;

struct IP_ADAPTER_ADDRESSES {
    IP_ADAPTER_ADDRESSES* Next;
    BYTE PhysicalAddress[MAX_ADAPTER_ADDRESS_LENGTH];
    DWORD PhysicalAddressLength;
    LPWSTR Description;
};

// Sorts the adapters as tunnels use them. Ignored: there are no tunnels here.
constexpr ULONG GAA_FLAG_INCLUDE_TUNNEL_BINDINGORDER = 0x0400;

// Writes the list into the buffer. When it does not fit, `size` receives the needed size.
ULONG GetAdaptersAddresses(ULONG family, ULONG flags, void* reserved, IP_ADAPTER_ADDRESSES* addresses,
                           ULONG* size);

struct IP_ADDRESS_STRING {
    char String[16];
};
struct IP_ADDR_STRING {
    IP_ADDRESS_STRING IpAddress;
};
struct IP_ADAPTER_INFO {
    IP_ADAPTER_INFO* Next;
    // Only the first address is set.
    IP_ADDR_STRING IpAddressList;
};

// Lists the IPv4 adapters, in the same way.
ULONG GetAdaptersInfo(IP_ADAPTER_INFO* adapters, ULONG* size);

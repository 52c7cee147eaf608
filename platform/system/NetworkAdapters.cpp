#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netpacket/packet.h>
#include <sys/socket.h>

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "iphlpapi.h"
#include "text/Text.h"

namespace {

struct Adapter {
    std::wstring name;
    std::vector<BYTE> address;
};

// Adapters of containers and tunnels appear and disappear. They are left out, since the client identifies the
// computer by its adapters.
bool isPartOfComputer(const ifaddrs& entry) {
    std::error_code ignored;
    return (entry.ifa_flags & IFF_LOOPBACK) ||
           std::filesystem::exists(std::string("/sys/class/net/") + entry.ifa_name + "/device", ignored);
}

bool readAdapters(std::vector<Adapter>& adapters) {
    ifaddrs* list = nullptr;
    if (getifaddrs(&list) != 0) return false;
    for (const auto* entry = list; entry; entry = entry->ifa_next) {
        // Each adapter has exactly one entry of this family.
        if (!entry->ifa_addr || entry->ifa_addr->sa_family != AF_PACKET) continue;
        if (!isPartOfComputer(*entry)) continue;
        sockaddr_ll link;
        std::memcpy(&link, entry->ifa_addr, sizeof(link));
        const std::size_t length = std::min<std::size_t>(link.sll_halen, MAX_ADAPTER_ADDRESS_LENGTH);
        adapters.push_back({text::toWide(entry->ifa_name), {link.sll_addr, link.sll_addr + length}});
    }
    freeifaddrs(list);
    // The host's order can change at each start.
    std::sort(adapters.begin(), adapters.end(),
              [](const Adapter& one, const Adapter& other) { return one.address < other.address; });
    return true;
}

// By the name of the adapter.
std::map<std::string, IP_ADDRESS_STRING> readIpAddresses() {
    std::map<std::string, IP_ADDRESS_STRING> addresses;
    ifaddrs* list = nullptr;
    if (getifaddrs(&list) != 0) return addresses;
    for (const auto* entry = list; entry; entry = entry->ifa_next) {
        if (!entry->ifa_addr || entry->ifa_addr->sa_family != AF_INET) continue;
        sockaddr_in address;
        std::memcpy(&address, entry->ifa_addr, sizeof(address));
        IP_ADDRESS_STRING text{};
        inet_ntop(AF_INET, &address.sin_addr, text.String, sizeof(text.String));
        addresses.emplace(entry->ifa_name, text);
    }
    freeifaddrs(list);
    return addresses;
}

} // namespace

ULONG GetAdaptersInfo(IP_ADAPTER_INFO* adapters, ULONG* size) {
    const auto addresses = readIpAddresses();
    if (addresses.empty()) return ERROR_NO_DATA;
    const auto needed = static_cast<ULONG>(addresses.size() * sizeof(IP_ADAPTER_INFO));
    if (!adapters || *size < needed) {
        *size = needed;
        return ERROR_BUFFER_OVERFLOW;
    }
    auto* record = adapters;
    for (const auto& [name, address] : addresses) {
        *record = {record + 1, {address}};
        ++record;
    }
    (record - 1)->Next = nullptr;
    return ERROR_SUCCESS;
}

ULONG GetAdaptersAddresses(ULONG, ULONG, void*, IP_ADAPTER_ADDRESSES* addresses, ULONG* size) {
    std::vector<Adapter> adapters;
    if (!readAdapters(adapters)) return ERROR_GEN_FAILURE;
    if (adapters.empty()) return ERROR_NO_DATA;

    // The records come first, then their texts.
    std::size_t needed = adapters.size() * sizeof(IP_ADAPTER_ADDRESSES);
    for (const auto& adapter : adapters) needed += (adapter.name.size() + 1) * sizeof(WCHAR);
    if (!addresses || *size < needed) {
        *size = static_cast<ULONG>(needed);
        return ERROR_BUFFER_OVERFLOW;
    }
    auto* text = reinterpret_cast<LPWSTR>(addresses + adapters.size());
    for (std::size_t i = 0; i < adapters.size(); ++i) {
        auto& record = addresses[i];
        record = {};
        record.Next = i + 1 < adapters.size() ? &addresses[i + 1] : nullptr;
        std::copy(adapters[i].address.begin(), adapters[i].address.end(), record.PhysicalAddress);
        record.PhysicalAddressLength = static_cast<DWORD>(adapters[i].address.size());
        record.Description = text;
        text += adapters[i].name.copy(text, adapters[i].name.size());
        *text++ = L'\0';
    }
    return ERROR_SUCCESS;
}

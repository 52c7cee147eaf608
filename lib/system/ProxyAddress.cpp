#include "system/ProxyAddress.h"

#include <algorithm>
#include <memory>
#include <sstream>

#include "common/logging/Logger.h"
#include "windows.h"
#include "wininet.h"

namespace common::util {

std::string chooseProxy(std::string proxies) {
    constexpr std::string_view secure = "https=";
    std::replace(proxies.begin(), proxies.end(), ';', ' ');
    std::istringstream entries(proxies);
    for (std::string entry; entries >> entry;) {
        if (entry.compare(0, secure.size(), secure) == 0) return entry.substr(secure.size());
        if (entry.find('=') == std::string::npos) return entry;
    }
    return {};
}

ProxyAddress getProxyAddress() {
    INTERNET_PER_CONN_OPTIONA options[2]{};
    auto& [flags, server] = options;
    flags.dwOption = INTERNET_PER_CONN_FLAGS;
    server.dwOption = INTERNET_PER_CONN_PROXY_SERVER;
    INTERNET_PER_CONN_OPTION_LISTA list{sizeof(list), nullptr, 2, 0, options};
    DWORD size = sizeof(list);
    if (!InternetQueryOptionA(nullptr, INTERNET_OPTION_PER_CONNECTION_OPTION, &list, &size)) {
        Logger("getProxyAddress").error("Unable to read the proxy settings, error: %u", GetLastError());
        return {};
    }
    const std::unique_ptr<char, void* (*)(void*)> text(server.Value.pszValue, GlobalFree);
    if (!(flags.Value.dwValue & PROXY_TYPE_PROXY) || !text) return {};

    const auto address = chooseProxy(text.get());
    const auto colon = address.find(':');
    if (address.empty()) return {};
    if (colon == std::string::npos) return {address, "8080"};
    return {address.substr(0, colon), address.substr(colon + 1)};
}

} // namespace common::util

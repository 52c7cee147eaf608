#include "network/proxy/NetworkConnectivityWindows.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "common/logging/Masking.h"
#include "system/ConsoleUser.h"
#include "text/Text.h"
#include "windows.h"
#include "winhttp.h"

namespace network {
namespace {

constexpr auto checkInterval = std::chrono::seconds(5);

using SystemText = std::unique_ptr<wchar_t, void* (*)(void*)>;

std::string take(LPWSTR text) {
    const SystemText owner(text, GlobalFree);
    return text ? text::toUtf8(text) : std::string();
}

struct UserSettings {
    bool searchesNetwork = false;
    std::string script;
    std::string proxies;
    std::string bypass;
};

bool readSettings(UserSettings& settings) {
    WINHTTP_CURRENT_USER_IE_PROXY_CONFIG config{};
    if (!WinHttpGetIEProxyConfigForCurrentUser(&config)) return false;
    settings = {config.fAutoDetect != FALSE, take(config.lpszAutoConfigUrl), take(config.lpszProxy),
                take(config.lpszProxyBypass)};
    return true;
}

// A service has no settings of its own. It goes by those of the user at the console.
UserSettings readSettings() {
    UserSettings settings;
    const common::util::AsConsoleUser user;
    if (!readSettings(settings)) settings.searchesNetwork = true;
    return settings;
}

bool findAutomatically(HINTERNET session, const std::string& url, const UserSettings& settings,
                       std::string& proxies, std::string& bypass) {
    const auto script = text::toWide(settings.script);
    // Without a logon: whoever answers for the network would get the signed-in user's account.
    WINHTTP_AUTOPROXY_OPTIONS options{};
    if (script.empty()) {
        options.dwFlags = WINHTTP_AUTOPROXY_AUTO_DETECT;
        options.dwAutoDetectFlags = WINHTTP_AUTO_DETECT_TYPE_DHCP | WINHTTP_AUTO_DETECT_TYPE_DNS_A;
    } else {
        options.dwFlags = WINHTTP_AUTOPROXY_CONFIG_URL;
        options.lpszAutoConfigUrl = script.c_str();
    }
    WINHTTP_PROXY_INFO found{};
    const bool isFound = WinHttpGetProxyForUrl(session, text::toWide(url).c_str(), &options, &found);
    proxies = take(found.lpszProxy);
    bypass = take(found.lpszProxyBypass);
    return isFound;
}

// One at least; a separator at the start or the end stands beside an empty one.
std::vector<std::string> splitList(const std::string& list) {
    constexpr auto separators = "; \r\n\t";
    std::vector<std::string> entries;
    for (std::size_t start = 0;;) {
        const auto end = list.find_first_of(separators, start);
        entries.push_back(list.substr(start, end - start));
        if (end == std::string::npos) return entries;
        start = std::min(list.find_first_not_of(separators, end), list.size());
    }
}

long long msSince(std::chrono::steady_clock::time_point start) {
    using namespace std::chrono;
    return duration_cast<milliseconds>(steady_clock::now() - start).count();
}

} // namespace

URL SelectProxyFromList(const std::string& list, const std::string& scheme) {
    for (const auto& entry : splitList(list)) {
        const auto equals = entry.find('=');
        const bool isForAll = equals == std::string::npos;
        if (!isForAll && entry.substr(0, equals) != scheme && equals != 0) continue;
        URL proxy;
        ParseProxyURL(isForAll ? entry : entry.substr(equals + 1), proxy);
        return proxy;
    }
    return {};
}

bool IsBypassed(const std::string& host, const std::string& list) {
    const auto entries = splitList(list);
    return std::find(entries.begin(), entries.end(), host) != entries.end();
}

NetworkConnectivityWindows::NetworkConnectivityWindows()
    : _session(WinHttpOpen(nullptr, WINHTTP_ACCESS_TYPE_DEFAULT_PROXY, nullptr, nullptr, 0)) {}

NetworkConnectivityWindows::~NetworkConnectivityWindows() {
    WinHttpCloseHandle(_session);
}

URL NetworkConnectivityWindows::GetProxyForURL(const std::string& address) {
    URL url;
    if (!_useSystemProxy || !ParseURL(address, url)) return {};
    const auto start = std::chrono::steady_clock::now();
    const auto settings = readSettings();
    const bool isAutomatic = settings.searchesNetwork || !settings.script.empty();
    _logger.debug("GetProxyForURL - URL: %s; auto proxy: %d", common::maskUrl(address).c_str(), isAutomatic);

    auto proxies = settings.proxies, bypass = settings.bypass;
    bool isFound = false;
    if (isAutomatic) {
        std::string foundProxies, foundBypass;
        isFound = findAutomatically(_session, address, settings, foundProxies, foundBypass);
        _logger.debug("WinHttpGetProxyForUrl call took %lld ms", msSince(start));
        if (isFound) {
            proxies = std::move(foundProxies);
            bypass = std::move(foundBypass);
        }
    }
    _logger.debug("GetProxyForURL - use auto proxy: %d", isFound);

    URL proxy;
    const bool isSet = !proxies.empty() && (isFound || (proxies != ":" && proxies != "::"));
    const bool isBypassed = IsBypassed(url.host, bypass);
    if (isSet && !isBypassed) proxy = SelectProxyFromList(proxies, url.scheme);
    _logger.debug("Proxy: %s", !proxy.host.empty() ? proxy.ToString().c_str()
                               : !isSet            ? "none, as nobody has set one"
                               : isBypassed        ? "none, as the host is to be reached directly"
                                                   : "none, as the one that is set is for other addresses");
    _logger.debug("GetProxyForURL call took %lld ms", msSince(start));
    return proxy;
}

void NetworkConnectivityWindows::RestartConnectivityWindow() {
    _lastCheck = std::chrono::steady_clock::now();
    _isConnected = true;
}

bool NetworkConnectivityWindows::CheckConnected() {
    const auto now = std::chrono::steady_clock::now();
    if (_isConnected && now - _lastCheck < checkInterval) return true;
    _lastCheck = now;
    DWORD flags = 0;
    _isConnected = InternetGetConnectedState(&flags, 0) != FALSE;
    return _isConnected;
}

} // namespace network

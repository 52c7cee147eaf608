#include "network/proxy/ProxySearch.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <memory>
#include <optional>
#include <vector>

#include "common/Files.h"
#include "common/Folders.h"
#include "network/URL.h"
#include "system/ConsoleUser.h"
#include "text/IgnoreCase.h"
#include "text/Text.h"
#include "text/json/JsonRecord.h"
#include "windows.h"
#include "winhttp.h"

namespace network {
namespace {

constexpr std::uint16_t usualPort = 8080;

using SystemText = std::unique_ptr<wchar_t, void* (*)(void*)>;

std::string take(LPWSTR text) {
    const SystemText owner(text, GlobalFree);
    return text ? text::toUtf8(text) : std::string();
}

struct UserSettings {
    bool searchesNetwork = false;
    std::string script;
    std::string proxies;
    std::string exceptions;
    // The user with these settings, when a Windows service reads them.
    std::string user;
    // No user is signed in: these are the settings of the last one.
    bool isLastUsers = false;
};
JSON_RECORD(UserSettings, searchesNetwork, script, proxies, exceptions, user)

bool readSettings(UserSettings& settings) {
    WINHTTP_CURRENT_USER_IE_PROXY_CONFIG config{};
    if (!WinHttpGetIEProxyConfigForCurrentUser(&config)) return false;
    settings = {config.fAutoDetect != FALSE,
                take(config.lpszAutoConfigUrl),
                take(config.lpszProxy),
                take(config.lpszProxyBypass),
                {},
                false};
    return true;
}

// A Windows service has no settings of its own. It uses those of the user at the console. Without a signed-in
// user it uses the last user's settings: a technician may have to reach the computer to sign in.
UserSettings readSettings() {
    UserSettings settings;
    std::optional<common::util::AsConsoleUser> user(std::in_place);
    const bool isUserMissing = user->isMissing(), isOtherUser = user->isOther();
    if (!readSettings(settings)) settings.searchesNetwork = true;
    const auto name = user->name();
    user.reset();
    if (!isUserMissing && !isOtherUser) return settings;
    // If the user signs out during this search, the next search would take their proxy for the computer's.
    if (isOtherUser && name.empty()) return {};

    constexpr auto member = "settings";
    const auto path = common::util::getServiceFolder() / "proxy.json";
    const auto last = common::readFile(path);
    if (isUserMissing) {
        if (settings.proxies.empty() && settings.script.empty())
            persistence::deserializeUnder(member, last, settings);
        settings.isLastUsers = true;
        return settings;
    }
    settings.user = name;
    // Settings with a password are not written to the disk.
    const bool isSecret = settings.proxies.find('@') != std::string::npos;
    const auto current = isSecret ? std::string() : persistence::serializeUnder(member, settings);
    if (current != last) common::replaceFile(path, current);
    return settings;
}

// The proxies that the network or a script names replace those that the user has set.
bool findAutomatically(HINTERNET session, const std::string& url, UserSettings& settings) {
    const auto script = text::toWide(settings.script);
    // Don't sign in at the network for this: any computer of the network could answer, and would get the
    // user's account.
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
    const auto proxies = take(found.lpszProxy), exceptions = take(found.lpszProxyBypass);
    if (isFound) settings.proxies = proxies, settings.exceptions = exceptions;
    return isFound;
}

std::vector<std::string> splitList(const std::string& list) {
    constexpr auto separators = ";, \r\n\t";
    std::vector<std::string> entries;
    for (std::size_t end = 0, start; (start = list.find_first_not_of(separators, end)) != list.npos;) {
        end = std::min(list.find_first_of(separators, start), list.size());
        entries.push_back(list.substr(start, end - start));
    }
    return entries;
}

// Compares with a pattern, in which "*" stands for any text.
bool isLike(std::string_view text, std::string_view pattern) {
    auto star = pattern.find('*');
    if (star == pattern.npos) return text == pattern;
    if (text.substr(0, star) != pattern.substr(0, star)) return false;
    // Taking the first match of each piece leaves the most text for the pieces after it.
    for (; star != pattern.npos; star = pattern.find('*')) {
        const auto at = text.find(pattern.substr(0, star));
        if (at == text.npos) return false;
        text.remove_prefix(at + star);
        pattern.remove_prefix(star + 1);
    }
    return text.size() >= pattern.size() && text.substr(text.size() - pattern.size()) == pattern;
}

bool isException(const std::string& host, const std::string& exceptions) {
    const auto entries = splitList(common::toLowerAscii(exceptions));
    return std::any_of(entries.begin(), entries.end(), [&](const auto& entry) {
        return entry == "<local>" ? host.find_first_of(".:") == host.npos : isLike(host, entry);
    });
}

// The entry "example.com" in `no_proxy` also stands for all its subdomains. So does ".example.com".
bool isExceptionOfEnvironment(const std::string& host) {
    const auto* const exceptions = std::getenv("no_proxy");
    if (!exceptions) return false;
    const auto entries = splitList(common::toLowerAscii(exceptions));
    return std::any_of(entries.begin(), entries.end(), [&](const auto& entry) {
        const auto domain = entry.substr(entry.front() == '.');
        return isLike(host, domain) || isLike(host, "*." + domain);
    });
}

std::optional<std::string> askEnvironment(const std::string& scheme, const std::string& host) {
    for (const auto& name : {scheme + "_proxy", std::string("all_proxy")}) {
        const auto* const proxy = std::getenv(name.c_str());
        if (proxy && *proxy) return isExceptionOfEnvironment(host) ? std::string() : proxy;
    }
    return {};
}

// The entries for a scheme in a list such as "http=one:80;https=two:443;three:3128".
std::vector<std::string> choose(const std::string& proxies, const std::string& scheme) {
    std::vector<std::string> chosen;
    for (const auto& entry : splitList(proxies)) {
        const auto equals = entry.find('=');
        if (equals == entry.npos || equals == 0 || entry.substr(0, equals) == scheme)
            chosen.push_back(entry.substr(equals + 1));
    }
    return chosen;
}

// Reads an entry such as "http://anna:word@[fd77::2]:3131/", or shorter. Returns nothing for a proxy of
// another kind than HTTP.
std::optional<Proxy> read(std::string text) {
    Proxy proxy;
    if (const auto mark = text.find("://"); mark != text.npos) {
        if (common::toLowerAscii(text.substr(0, 4)) != "http") return {};
        text.erase(0, mark + 3);
    }
    if (const auto at = text.rfind('@'); at != text.npos) {
        const auto colon = std::min(text.find(':'), at);
        if (!URLDecode(text.substr(0, colon), proxy.login.user, '+') ||
            !URLDecode(text.substr(colon, at - colon), proxy.login.password, '+')) {
            return {};
        }
        proxy.login.password.erase(0, 1);
        text.erase(0, at + 1);
    }
    text.resize(std::min(text.find('/'), text.size()));
    const bool isBracketed = text.rfind('[', 0) == 0;
    const auto hostEnd = std::min(text.find(isBracketed ? ']' : ':'), text.size());
    proxy.host = text.substr(isBracketed, hostEnd - isBracketed);
    const auto port = text.substr(std::min(hostEnd + isBracketed, text.size()));
    const auto number = port.empty() ? usualPort : std::strtoul(port.c_str() + 1, nullptr, 10);
    const bool isNumber = port.find_first_not_of("0123456789", 1) == port.npos;
    if (proxy.host.empty() || !isNumber || number == 0 || number > 0xFFFF) return {};
    proxy.port = static_cast<std::uint16_t>(number);
    return proxy;
}

long long msSince(std::chrono::steady_clock::time_point start) {
    using namespace std::chrono;
    return duration_cast<milliseconds>(steady_clock::now() - start).count();
}

// Returns settings without proxies when the host needs none.
UserSettings askSystem(HINTERNET session, common::Logger& logger, const std::string& scheme,
                       const std::string& host) {
    const auto start = std::chrono::steady_clock::now();
    auto settings = readSettings();
    const bool isAutomatic = settings.searchesNetwork || !settings.script.empty();
    logger.debug("GetProxyForURL - URL: %s://%s; auto proxy: %d", scheme.c_str(), host.c_str(), isAutomatic);
    const bool isFound = isAutomatic && findAutomatically(session, scheme + "://" + host + '/', settings);
    if (isAutomatic) logger.debug("WinHttpGetProxyForUrl call took %lld ms", msSince(start));
    logger.debug("GetProxyForURL - use auto proxy: %d", isFound);
    if (settings.proxies.find_first_not_of(": ") == std::string::npos ||
        isException(host, settings.exceptions))
        settings.proxies.clear();
    logger.debug("GetProxyForURL call took %lld ms", msSince(start));
    return settings;
}

} // namespace

ProxySearch::ProxySearch()
    : _session(WinHttpOpen(nullptr, WINHTTP_ACCESS_TYPE_DEFAULT_PROXY, nullptr, nullptr, 0)) {}

ProxySearch::~ProxySearch() {
    WinHttpCloseHandle(_session);
}

Proxies ProxySearch::find(std::string scheme, const std::string& host) {
    if (scheme == "ws" || scheme == "wss") scheme.replace(0, 2, "http");
    const auto name = common::toLowerAscii(host);
    // The computer reaches itself without a proxy.
    if (isLike(name, "localhost") || isLike(name, "127.*") || name == "::1") return {};
    const auto environment = askEnvironment(scheme, name);
    // The proxy of the environment belongs to the computer, not to a user.
    const auto settings = environment ? UserSettings{} : askSystem(_session, _logger, scheme, name);
    Proxies proxies;
    const auto entries = environment ? std::vector{*environment} : choose(settings.proxies, scheme);
    for (const auto& entry : entries) {
        if (entry.empty()) continue;
        auto proxy = read(entry);
        if (proxy) {
            _logger.debug("Proxy: %s", proxy->name().c_str());
            proxy->user = settings.user;
            proxies.push_back(std::move(*proxy));
        } else {
            _logger.warning("A proxy is set in a form that the client does not know, and is left out");
        }
    }
    // Also try a direct connection: the computer may have left the last user's network.
    if (settings.isLastUsers && !proxies.empty()) proxies.emplace_back();
    return proxies;
}

} // namespace network

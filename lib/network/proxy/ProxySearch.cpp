#include "network/proxy/ProxySearch.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <memory>
#include <optional>
#include <vector>

#include "common/AtomicFile.h"
#include "common/Folders.h"
#include "common/OwnFile.h"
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
    // Of a service's computer.
    std::string user;
    // Nobody is signed in.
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

// A service has no settings of its own. It goes by those of the user at the console, and by the last one's
// until somebody signs in: that may be the technician, who has to get in first.
UserSettings readSettings() {
    UserSettings settings;
    std::optional<common::util::AsConsoleUser> user(std::in_place);
    const bool isUserMissing = user->isMissing(), isOtherUser = user->isOther();
    if (!readSettings(settings)) settings.searchesNetwork = true;
    const auto name = user->name();
    user.reset();
    if (!isUserMissing && !isOtherUser) return settings;
    // Who has just signed out is the last user for the next search. Without a name, theirs would be the
    // computer's.
    if (isOtherUser && name.empty()) return {};

    constexpr auto member = "settings";
    const auto path = common::util::getServiceFolder() / "proxy.json";
    const auto last = common::readOwnFile(path);
    if (isUserMissing) {
        if (settings.proxies.empty() && settings.script.empty())
            persistence::deserializeUnder(member, last, settings);
        settings.isLastUsers = true;
        return settings;
    }
    settings.user = name;
    // A password may stand beside a proxy.
    const bool isSecret = settings.proxies.find('@') != std::string::npos;
    const auto current = isSecret ? std::string() : persistence::serializeUnder(member, settings);
    if (current != last) common::replaceFile(text::toWide(path.string()), current);
    return settings;
}

// Takes the place of what the user has set.
bool findAutomatically(HINTERNET session, const std::string& url, UserSettings& settings) {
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

// With a "*" for any text.
bool isLike(std::string_view text, std::string_view pattern) {
    auto star = pattern.find('*');
    if (star == pattern.npos) return text == pattern;
    if (text.substr(0, star) != pattern.substr(0, star)) return false;
    // The first place of each piece between two stars leaves most for the others.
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

// In an environment, a domain stands for all that is in it, with a dot at its start or without.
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

// "http://anna:word@[fd77::2]:3131/", or less of it. Nothing for what is no HTTP proxy.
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

// Without proxies where none is needed.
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
    // The computer itself is behind no proxy.
    if (isLike(name, "localhost") || isLike(name, "127.*") || name == "::1") return {};
    const auto environment = askEnvironment(scheme, name);
    // What the environment says is the computer's.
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
    // The computer may have left that user's network since.
    if (settings.isLastUsers && !proxies.empty()) proxies.emplace_back();
    return proxies;
}

} // namespace network

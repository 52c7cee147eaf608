/*
 * Keeps cookies in memory and picks those that fit a request. Both forms of SetCookie() parse a
 * "Set-Cookie" text and end in store(), but the one for servers first checks the text and ties the
 * cookie to a host or domain. Since store() looks at the name alone, a new cookie replaces one of
 * the same name from any other host. Removal is the storing of an expired cookie.
 */
#include "network/http/HTTPCookieStore.h"

#include <algorithm>
#include <iomanip>
#include <locale>
#include <sstream>

#include "network/URL.h"
#include "network/http/HTTPHeaders.h"
#include "text/IgnoreCase.h"

namespace network {
namespace {

// "Thu, 01 Jan 1970 00:00:00 GMT"
std::optional<std::time_t> ParseHTTPDate(const std::string& text) {
    // The classic locale makes the English names of days and months readable whatever the
    // program's locale is. A text in another form gives no expiry, and the cookie then lasts as
    // long as the process.
    std::istringstream in(text);
    in.imbue(std::locale::classic());
    std::tm time{};
    in >> std::get_time(&time, "%a, %d %b %Y %H:%M:%S GMT");
    if (in.fail()) return std::nullopt;
    // The date is in GMT, while mktime would read it as local time.
    return timegm(&time);
}

bool endsWith(const std::string& text, const std::string& end) {
    return text.size() >= end.size() && text.compare(text.size() - end.size(), end.size(), end) == 0;
}

bool isControl(char c) {
    // Without the cast, bytes from 0x80 on would be negative where char is signed, and would count
    // as controls.
    return (static_cast<unsigned char>(c) < ' ' && c != '\t') || c == '\x7F';
}

// Whole labels of a domain name must match: "evil-example.com" is not within "example.com".
bool isWithin(const std::string& host, const std::string& domain) {
    // The domain must not be empty, because front() needs a character; both callers see to that.
    return host == domain || endsWith(host, domain.front() == '.' ? domain : '.' + domain);
}

} // namespace

bool HTTPCookieStore::Cookie::isValid() const {
    return !expiry || std::time(nullptr) < *expiry;
}

bool HTTPCookieStore::Cookie::MatchesURL(const URL& url) const {
    // An empty domain fits every host, and an empty path fits every path.
    const bool isItsHost = isForHost ? url.host == domain : domain.empty() || isWithin(url.host, domain);
    return isItsHost && url.RequestPath().compare(0, path.size(), path) == 0 && isValid() &&
           (!isSecure || url.scheme == "https");
}

HTTPCookieStore::Cookie HTTPCookieStore::parse(const std::string& line) {
    Cookie cookie;
    std::istringstream parts(line);
    std::string part;
    std::getline(parts, part, ';');
    part = Trimmed(part);
    const auto equals = part.find('=');
    cookie.name = part.substr(0, equals);
    cookie.value = equals == std::string::npos ? part : part.substr(equals + 1);

    while (std::getline(parts, part, ';')) {
        part = Trimmed(part);
        // For a word without "=", such as "HttpOnly", sign is the size of the part, so the name is
        // the whole word and the value is empty.
        const auto sign = std::min(part.find('='), part.size());
        const auto name = common::toLowerAscii(part.substr(0, sign));
        const auto value = part.substr(std::min(sign + 1, part.size()));
        if (name == "secure") cookie.isSecure = true;
        if (name == "domain") cookie.domain = common::toLowerAscii(value);
        if (name == "path") cookie.path = value;
        if (name == "expires") cookie.expiry = ParseHTTPDate(value);
    }
    return cookie;
}

HTTPCookieStore::Result HTTPCookieStore::SetCookie(const std::string& line) {
    return store(parse(line));
}

HTTPCookieStore::Result HTTPCookieStore::SetCookie(const std::string& line, const URL& from) {
    // The cookie is sent in the head of later requests, where a line end would start a new header.
    if (std::any_of(line.begin(), line.end(), isControl)) return Result::Unchanged;
    auto cookie = parse(line);
    auto& domain = cookie.domain;
    if (!domain.empty() && domain.front() == '.') domain.erase(0, 1);
    if (domain.empty()) {
        domain = from.host;
        cookie.isForHost = true;
    }
    // A server can't set cookies for other domains, nor for a whole top-level domain.
    const bool isOurs =
        domain == from.host || (isWithin(from.host, domain) && domain.find('.') != domain.npos);
    return isOurs ? store(std::move(cookie)) : Result::Unchanged;
}

HTTPCookieStore::Result HTTPCookieStore::RemoveCookie(const std::string& name) {
    // The date has passed, so store() erases the known cookie instead of adding this one.
    return SetCookie(name + "=deleted; path=/; secure; HttpOnly; expires=Thu, 01 Jan 1970 00:00:00 GMT");
}

HTTPCookieStore::Result HTTPCookieStore::store(Cookie cookie) {
    const auto known = std::find_if(_cookies.begin(), _cookies.end(),
                                    [&](const Cookie& each) { return each.name == cookie.name; });
    // Noted before the erase, which makes the iterator invalid.
    const bool isKnown = known != _cookies.end();
    if (!cookie.isValid()) {
        if (isKnown) _cookies.erase(known);
        return isKnown ? Result::Removed : Result::Unchanged;
    }
    if (isKnown) {
        *known = std::move(cookie);
        return Result::Replaced;
    }
    _cookies.push_back(std::move(cookie));
    return Result::Added;
}

std::string HTTPCookieStore::GetCookieHeader(const URL& url) const {
    std::string header;
    for (const auto& cookie : _cookies) {
        // Expired cookies are skipped here but stay in the list until store() gets their name
        // again.
        if (!cookie.MatchesURL(url)) continue;
        if (!header.empty()) header += "; ";
        header += cookie.name + '=' + cookie.value;
    }
    return header;
}

} // namespace network

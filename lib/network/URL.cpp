#include "network/URL.h"

#include <sstream>

#include <boost/spirit/home/x3.hpp>

#include "text/IgnoreCase.h"
#include "text/Url.h"

namespace network {
namespace {

namespace x3 = boost::spirit::x3;
using x3::char_, x3::lit, x3::raw;

const auto scheme = raw[(lit("http") | "ftp" | "ws") >> -lit('s')];
// Some networks have names with an underscore. The text before the underscore would be another host.
const auto host = raw[+char_("a-zA-Z0-9.-")] >> !lit('_');
const auto port = ':' >> x3::uint32;
const auto path = raw[*char_("%a-zA-Z0-9._~!$&'()*+,;=:@/-")];
const auto fragment = raw[*char_("%a-zA-Z0-9!$&'()*+,;=._~:@/?-")];
const auto escaped = '%' >> x3::uint_parser<unsigned char, 16, 2, 2>();
const auto item = escaped | ~char_("% ?=&#");

// The action of a parser that stores its match in the text.
auto to(std::string& text) {
    return [&text](const auto& context) {
        const auto& match = x3::_attr(context);
        text.assign(match.begin(), match.end());
    };
}
auto to(std::uint32_t& number) {
    return [&number](const auto& context) { number = x3::_attr(context); };
}

template <typename Grammar>
bool matches(const std::string& text, const Grammar& grammar) {
    return x3::parse(text.begin(), text.end(), grammar >> x3::eoi);
}

int hexDigit(char c) {
    if (c >= '0' && c <= '9') return c - '0';
    c = common::toLowerAscii(c);
    return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
}

} // namespace

bool URLDecode(std::string_view text, std::string& decoded, char plus) {
    decoded.clear();
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '%') {
            decoded += text[i] == '+' ? plus : text[i];
            continue;
        }
        if (i + 2 >= text.size() || hexDigit(text[i + 1]) < 0 || hexDigit(text[i + 2]) < 0) return false;
        decoded += static_cast<char>(hexDigit(text[i + 1]) * 16 + hexDigit(text[i + 2]));
        i += 2;
    }
    return true;
}

bool ParseURL(const std::string& text, URL& url) {
    const auto nameAction = [&](const auto& context) { url.query.emplace_back(x3::_attr(context), ""); };
    const auto valueAction = [&](const auto& context) { url.query.back().second = x3::_attr(context); };
    const auto name = x3::rule<struct Name, std::string>() = +item;
    const auto value = x3::rule<struct Value, std::string>() = *item;
    const auto pair = name[nameAction] >> -('=' >> value[valueAction]);

    return matches(text, -(scheme >> ':')[to(url.scheme)] >> "//" >> host[to(url.host)] >>
                             -port[to(url.port)] >> path[to(url.path)] >> -('?' >> pair % '&') >>
                             -('#' >> fragment[to(url.fragment)]));
}

std::uint32_t DefaultPort(const std::string& scheme) {
    if (scheme == "http" || scheme == "ws") return 80;
    if (scheme == "https" || scheme == "wss") return 443;
    return 0;
}

void URL::Normalize() {
    scheme = common::toLowerAscii(std::move(scheme));
    host = common::toLowerAscii(std::move(host));
}

void URL::ApplyDefaultPort() {
    if (port == 0) port = DefaultPort(scheme);
}

std::string URL::RequestPath() const {
    return path.empty() || path.front() != '/' ? '/' + path : path;
}

std::string URL::ToString() const {
    std::ostringstream text;
    if (!scheme.empty()) text << scheme << "://";
    text << host;
    if (port != 0) text << ':' << port;
    WriteRequestTarget(text, path, query, fragment);
    return text.str();
}

void URL::SetTarget(const std::string& target) {
    const std::string_view text = target;
    const auto hash = std::min(text.find('#'), text.size());
    const auto question = std::min(text.find('?'), hash);
    path = text.substr(0, question);
    fragment = text.substr(std::min(hash + 1, text.size()));
    query.clear();
    for (auto rest = text.substr(question, hash - question); !rest.empty();) {
        rest.remove_prefix(1);
        const auto pair = rest.substr(0, rest.find('&'));
        rest.remove_prefix(pair.size());
        const auto equals = std::min(pair.find('='), pair.size());
        std::string name, value;
        if (!pair.empty() && URLDecode(pair.substr(0, equals), name) &&
            URLDecode(pair.substr(std::min(equals + 1, pair.size())), value)) {
            query.emplace_back(std::move(name), std::move(value));
        }
    }
}

void WriteRequestTarget(std::ostream& out, const std::string& path, const URL::Query& query,
                        const std::string& fragment) {
    out << path;
    char separator = '?';
    for (const auto& [name, value] : query) {
        out << std::exchange(separator, '&') << common::util::urlEncode(name);
        if (!value.empty()) out << '=' << common::util::urlEncode(value);
    }
    if (!fragment.empty()) out << '#' << fragment;
}

} // namespace network

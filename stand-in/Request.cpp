#include "Request.h"

#include <boost/asio/write.hpp>
#include <boost/beast/http/read.hpp>
#include <charconv>
#include <limits>

namespace {

constexpr std::size_t longestText = 64 << 20;

std::string unescaped(std::string_view text) {
    std::string result;
    for (std::size_t i = 0; i < text.size(); ++i) {
        unsigned char code = 0;
        const char* const digits = text.data() + i + 1;
        if (text[i] == '%' && i + 2 < text.size() &&
            std::from_chars(digits, digits + 2, code, 16).ptr == digits + 2) {
            result += static_cast<char>(code);
            i += 2;
        } else {
            result += text[i];
        }
    }
    return result;
}

// Calls the function with each name and value until it returns true.
template <class Visit>
void visitQuery(std::string_view query, Visit visit) {
    while (!query.empty()) {
        const auto part = query.substr(0, query.find('&'));
        query.remove_prefix(std::min(part.size() + 1, query.size()));
        const auto equals = std::min(part.find('='), part.size());
        if (visit(part.substr(0, equals), part.substr(std::min(equals + 1, part.size())))) return;
    }
}

} // namespace

Request::Request(ClientStream& stream, beast::flat_buffer& received, Yield yield)
    : _stream(stream), _received(received), _yield(yield) {
    _parser.body_limit(std::numeric_limits<std::uint64_t>::max());
    _parser.header_limit(64 << 10);
    http::async_read_header(_stream, _received, _parser, _yield);

    const std::string_view target(header().target().data(), header().target().size());
    const auto mark = std::min(target.find('?'), target.size());
    _path = unescaped(target.substr(0, mark));
    _query = target.substr(std::min(mark + 1, target.size()));
    _name = target.substr(0, mark);
    visitQuery(_query, [this, separator = '?'](std::string_view name, std::string_view) mutable {
        _name += separator + std::string(name) + "=***";
        separator = '&';
        return false;
    });
}

std::string Request::field(http::field name) const {
    const auto value = header()[name];
    return {value.data(), value.size()};
}

std::string Request::address(const std::string& scheme) const {
    return scheme + (isSecure() ? "s://" : "://") + field(http::field::host);
}

std::optional<std::string> Request::value(std::string_view wanted) const {
    std::optional<std::string> result;
    visitQuery(_query, [&](std::string_view name, std::string_view value) {
        if (name == wanted) result = unescaped(value);
        return result.has_value();
    });
    return result;
}

void Request::receiveBody(const Take& take) {
    if (_parser.is_done()) return;
    if (beast::iequals(header()[http::field::expect], "100-continue") && _bodySize == 0) {
        net::async_write(_stream, net::buffer(std::string_view("HTTP/1.1 100 Continue\r\n\r\n")), _yield);
    }
    constexpr std::size_t pieceSize = 64 << 10;
    std::string room(pieceSize, '\0');
    // The library reads no more than fits into the buffer.
    _received.reserve(pieceSize);
    while (!_parser.is_done()) {
        auto& body = _parser.get().body();
        body.data = room.data();
        body.size = room.size();
        beast::error_code error;
        http::async_read(_stream, _received, _parser, _yield[error]);
        if (error && error != http::error::need_buffer) throw beast::system_error(error);
        const std::string_view piece(room.data(), room.size() - body.size);
        _bodySize += piece.size();
        take(piece);
    }
}

std::optional<std::string> Request::receiveText() {
    std::string text;
    receiveBody([&text](std::string_view piece) {
        if (text.size() <= longestText) text += piece;
    });
    if (text.size() > longestText) return std::nullopt;
    return text;
}

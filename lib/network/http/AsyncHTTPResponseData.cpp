/*
 * Turns the bytes of an answer into a status, headers and a body by moving through stages. The
 * caller asks room() where to write and reports the count to commit(), which runs the steps of the
 * present stage until more bytes are needed or the answer is complete. Unread bytes wait in _text
 * between calls, and what follows the answer stays there for takeRest(). When the stream stops,
 * end() decides whether the answer was complete. A failure sets _failure, which hides the server's
 * status and leaves takeResponse() with nothing to return.
 */
#include "network/http/AsyncHTTPResponseData.h"

#include <optional>
#include <sstream>

#include <boost/asio/error.hpp>
#include <boost/asio/ssl/error.hpp>
#include <boost/beast/http/empty_body.hpp>
#include <boost/beast/http/parser.hpp>

#include "common/logging/Masking.h"
#include "network/http/PlainHTTPResponse.h"
#include "network/socket/SocketStream.h"
#include "text/Number.h"

namespace network {
namespace {

namespace http = boost::beast::http;

constexpr std::string_view newLine = "\r\n", blankLine = "\r\n\r\n", blanks = " \t\r\n\v\f";

// A server can't make the client keep more than this in memory.
constexpr std::size_t longestHead = 256 * 1024;
constexpr std::size_t longestBody = 256 * 1024 * 1024;

} // namespace

// Reads a body that comes in chunks. The parser gets a head that only says how the body comes.
struct AsyncHTTPResponseData::Chunks {
    using View = boost::beast::string_view;

    // The callbacks refer to this object and to the buffer, so neither may move while the parser
    // is in use.
    explicit Chunks(ReceiveBuffer& body)
        : onHeader([this](std::uint64_t length, View, Error&) { size = left = length; }),
          onBody([this, &body](std::uint64_t remaining, View bytes, Error&) {
              // The remaining count still includes the bytes passed now: when 4 bytes of a chunk
              // of 10 arrive, it is 10 and 6 are left.
              left = remaining - bytes.size();
              return body.append(bytes.data(), bytes.size());
          }) {
        // One put() must go on through several chunks, since takeChunks() calls it just once for
        // each commit().
        parser.eager(true);
        parser.body_limit(longestBody);
        parser.on_chunk_header(onHeader);
        parser.on_chunk_body(onBody);
        Error ignored;
        parser.put(boost::asio::buffer("HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n", 48), ignored);
    }

    http::response_parser<http::empty_body> parser;
    // The parser keeps only references to the callbacks, so they must live as long as it does.
    std::function<void(std::uint64_t, View, Error&)> onHeader;
    std::function<std::size_t(std::uint64_t, View, Error&)> onBody;
    // The size of the present chunk.
    std::uint64_t size = 0;
    std::uint64_t left = 0;
};

// isHandedOver() and hasBody() compare the method with lower-case words.
AsyncHTTPResponseData::AsyncHTTPResponseData(URL url, std::string method)
    : _url(std::move(url)), _method(common::toLowerAscii(std::move(method))) {}

// Defined here because the header only declares Chunks, and the unique_ptr needs the complete type
// to delete it.
AsyncHTTPResponseData::~AsyncHTTPResponseData() = default;

ReceiveBuffer::Room AsyncHTTPResponseData::room() {
    // These bodies are received in place, without a copy. In the other stages, chunks included,
    // the bytes must be examined first and go through _piece.
    if (_stage == Stage::FixedBody || _stage == Stage::OpenBody) return _body.room();
    return {reinterpret_cast<unsigned char*>(_piece.data()), _piece.size()};
}

void AsyncHTTPResponseData::commit(std::size_t size) {
    _hasBegun = true;
    // The stage must still be the one that room() saw, or the bytes are counted in the wrong
    // buffer.
    if (_stage == Stage::FixedBody || _stage == Stage::OpenBody) {
        _body.commit(size);
    } else {
        _text.append(_piece.data(), size);
    }
    // One piece may hold the status line, the headers and the start of the body, so the steps go
    // on while one reports progress.
    bool goesOn = true;
    while (goesOn) {
        switch (_stage) {
            case Stage::StatusLine:
                goesOn = takeStatusLine();
                break;
            case Stage::Headers:
                goesOn = takeHeaders();
                break;
            case Stage::FixedBody:
            case Stage::OpenBody:
                goesOn = takeBody();
                break;
            case Stage::ChunkedBody:
                goesOn = takeChunks();
                break;
            case Stage::Done:
                return;
        }
    }
    // No valid line or block of lines is that long.
    if (_text.size() > longestHead) fail(boost::asio::error::message_size);
}

bool AsyncHTTPResponseData::takeStatusLine() {
    const auto end = _text.find(newLine);
    if (end == std::string::npos) return false;
    if (!ParseStatusLine(_text.substr(0, end))) {
        _logger.error("Invalid response received from <%s>", common::maskUrl(_url.ToString()).c_str());
        _failure = HTTPStatusCode::InvalidResponse;
        _stage = Stage::Done;
        return false;
    }
    // Keep the line end: it may be the first half of the blank line after the headers.
    _text.erase(0, end);
    _stage = Stage::Headers;
    return true;
}

bool AsyncHTTPResponseData::ParseStatusLine(const std::string& line) {
    _logger.debug("HTTP response status line:\n%s", line.c_str());
    std::istringstream words(line);
    std::string version;
    if (!(words >> version >> _status) || version.size() <= 5 || version.compare(0, 5, "HTTP/") != 0)
        return false;
    version.erase(0, 5);
    _version = version == "1.1" ? Version::HTTP11 : version == "1.0" ? Version::HTTP10 : Version::Other;
    // Numbers below 100 are the client's own codes.
    return _status >= 100 && _status <= 999;
}

bool AsyncHTTPResponseData::takeHeaders() {
    // _text still begins with the end of the status line, so without headers the blank line is
    // found at 0. In "\r\nA: b\r\n\r\n" it is found at 6, and the block is the 4 characters from 2
    // on.
    const auto end = _text.find(blankLine);
    if (end == std::string::npos) return false;
    // Drops the headers of an interim answer that came before.
    _headers.clear();
    if (end > 0) ParseHeaders(_text.substr(newLine.size(), end - newLine.size()));
    _text.erase(0, end + blankLine.size());
    if (_status / 100 == 1 && _status != static_cast<unsigned>(HTTPStatusCode::SwitchingProtocols)) {
        // An interim answer (1xx). The real answer follows.
        _stage = Stage::StatusLine;
    } else if (end == 0 || !hasBody()) {
        _stage = Stage::Done;
    } else {
        startBody();
    }
    return true;
}

void AsyncHTTPResponseData::ParseHeaders(const std::string& block) {
    std::istringstream lines(block);
    std::string shown;
    bool hasCookies = false;
    for (std::string line; std::getline(lines, line);) {
        if (!line.empty() && line.back() == '\r') line.pop_back();
        const auto colon = line.find(':');
        const auto name = line.substr(0, colon);
        // A line without a colon serves as both name and value. After "X:" the search finds
        // nothing, and the minimum turns npos into the line's size, which gives an empty value
        // instead of an exception.
        const auto value =
            colon == std::string::npos
                ? line
                : line.substr(std::min(line.find_first_not_of(blanks, colon + 1), line.size()));
        const bool isCookie = common::equalsIgnoringCase(name, "Set-Cookie");
        if (!isCookie) shown += line + '\n';
        hasCookies = hasCookies || isCookie;
        _headers.emplace_back(name, value);
    }
    _logger.debug("HTTP response headers:\n %s", shown.c_str());
    if (hasCookies) _logger.debug("HTTP 'Set-Cookie' response headers omitted from log.");
}

bool AsyncHTTPResponseData::isHandedOver() const {
    return _status == static_cast<unsigned>(HTTPStatusCode::SwitchingProtocols) ||
           (_method == "connect" && _status == static_cast<unsigned>(HTTPStatusCode::OK));
}

// An answer to HEAD may state a Content-Length although no body follows, and waiting for one would
// stall the exchange.
bool AsyncHTTPResponseData::hasBody() const {
    return !isHandedOver() && _method != "head" &&
           _status != static_cast<unsigned>(HTTPStatusCode::NoContent) &&
           _status != static_cast<unsigned>(HTTPStatusCode::NotModified);
}

void AsyncHTTPResponseData::startBody() {
    const auto length = FindHeader(_headers, "Content-Length");
    if (common::equalsIgnoringCase(FindHeader(_headers, "Transfer-Encoding"), "chunked")) {
        _body = ReceiveBuffer(longestBody);
        _chunks = std::make_unique<Chunks>(_body);
        _stage = Stage::ChunkedBody;
    } else if (length.empty()) {
        _body = ReceiveBuffer(longestBody);
        _stage = Stage::OpenBody;
    } else {
        const auto expected = text::toNumber<std::uint64_t>(Trimmed(length));
        // Without a readable number, expected is empty. It then compares as less than longestBody,
        // the buffer gets size 0, and this flag keeps the connection from being used again.
        _isLengthDoubtful = !expected;
        _stage = Stage::FixedBody;
        if (expected > longestBody) return fail(boost::asio::error::message_size);
        _body = ReceiveBuffer(expected.value_or(0));
    }
}

bool AsyncHTTPResponseData::takeBody() {
    // Takes the bytes that came along with the headers; commit() has put later ones into _body
    // already. What exceeds a fixed size stays in _text: with a length of 5, "helloXY" leaves
    // "XY".
    _text.erase(0, _body.append(_text.data(), _text.size()));
    if (!_body.isFull()) return false;
    if (_stage == Stage::OpenBody) {
        fail(boost::asio::error::message_size);
    } else {
        _stage = Stage::Done;
    }
    return false;
}

bool AsyncHTTPResponseData::takeChunks() {
    // The parser expects a whole last chunk, "0" and two line ends: 5 characters.
    if (_chunks->left == 0 && _text.size() < 5) return false;
    Error error;
    auto& parser = _chunks->parser;
    // Bytes that the parser did not use, such as half a chunk header, stay in _text and are
    // offered again with the next piece. That is why need_more is no failure.
    _text.erase(0, parser.put(boost::asio::buffer(_text), error));
    if (error && error != http::error::need_more) {
        fail(error);
    } else if (parser.is_done()) {
        _stage = Stage::Done;
    }
    return false;
}

void AsyncHTTPResponseData::end(const Error& reason) {
    // The data of a chunk is complete and only its line end is waiting: after "5\r\nhello\r\n",
    // size is 5 and left is 0. An end of the stream here is accepted without the last chunk, while
    // a fixed body that is cut short fails.
    const bool isBetweenChunks =
        _stage == Stage::ChunkedBody && _chunks->size > 0 && _chunks->left == 0 && _text == newLine;
    // Some servers end a TLS connection without a goodbye.
    const bool isEnd =
        reason == boost::asio::error::eof || reason == boost::asio::ssl::error::stream_truncated;
    if (!isEnd || (_stage != Stage::OpenBody && !isBetweenChunks)) return fail(reason);
    _isLengthDoubtful = true;
    // Otherwise takeRest() would return the waiting line end as data after the answer.
    _text.clear();
    _stage = Stage::Done;
}

std::string AsyncHTTPResponseData::stageText() const {
    switch (_stage) {
        case Stage::StatusLine:
            return "receiving HTTP headers";
        case Stage::Headers:
            return "reading HTTP headers";
        case Stage::FixedBody:
            return "reading content of fixed size";
        case Stage::ChunkedBody:
            return _chunks->left == 0 ? "reading HTTP chunk size"
                                      : "reading chunk of size " + std::to_string(_chunks->size);
        default:
            return "reading variable-size content";
    }
}

void AsyncHTTPResponseData::fail(const Error& reason) {
    // Must come before the change of stage, because stageText() describes the present one.
    _logger.error("Error while %s; reason: %s", stageText().c_str(), ErrorReason(reason).c_str());
    _logger.debug("Data received: %zu bytes", _body.received() + _text.size());
    _failure = HTTPStatusCode::TransferFailed;
    _stage = Stage::Done;
}

// Moves the headers out, so headers() and ShouldCloseConnection() must be used before this.
std::unique_ptr<IHTTPResponse> AsyncHTTPResponseData::takeResponse() {
    if (_failure) return nullptr;
    auto body = _body.take();
    // The client asks for no encoding and can't read one.
    if (!FindHeader(_headers, "Content-Encoding").empty()) body = {};
    return std::make_unique<PlainHTTPResponse>(std::move(_headers), std::move(body));
}

bool AsyncHTTPResponseData::ShouldCloseConnection() const {
    // Comes first because a connection handed over stays open even when the answer was HTTP/1.0
    // without "keep-alive".
    if (isHandedOver()) return false;
    const auto says = [this](const char* word) {
        return common::equalsIgnoringCase(FindHeader(_headers, "Connection"), word) ||
               common::equalsIgnoringCase(FindHeader(_headers, "Proxy-Connection"), word);
    };
    if (_failure || _isLengthDoubtful) return true;
    return _version == Version::HTTP10 ? !says("keep-alive") : _version == Version::HTTP11 && says("close");
}

} // namespace network

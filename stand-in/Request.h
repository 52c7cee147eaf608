#pragma once

#include <boost/beast/http/buffer_body.hpp>
#include <boost/beast/http/parser.hpp>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "ClientStream.h"

// An HTTP request. Its body can have any size, and is read in pieces.
class Request {
public:
    using Header = http::request<http::buffer_body>;

    // Waits for the next request on the connection, and reads its header.
    Request(ClientStream& stream, beast::flat_buffer& received, Yield yield);

    const Header& header() const { return _parser.get(); }
    bool isSecure() const { return _stream.isSecure(); }
    std::string field(http::field name) const;
    // The path without the query. "%20" and similar codes are decoded.
    const std::string& path() const { return _path; }
    // The address of the servers as the client knows it: "https://HOST:PORT", or "wss:...".
    std::string address(const std::string& scheme = "http") const;
    // Returns a value of the query.
    std::optional<std::string> value(std::string_view name) const;
    // Path and query for the output. Values of the query are left out, since they can be secrets.
    const std::string& name() const { return _name; }

    using Take = std::function<void(std::string_view piece)>;
    void receiveBody(const Take& take);
    // Returns nothing when the body is too long to keep in memory.
    std::optional<std::string> receiveText();
    std::uint64_t bodySize() const { return _bodySize; }

private:
    ClientStream& _stream;
    beast::flat_buffer& _received;
    const Yield _yield;
    http::request_parser<http::buffer_body> _parser;
    std::string _path;
    std::string _query;
    std::string _name;
    std::uint64_t _bodySize = 0;
};

struct Response {
    unsigned status = 200;
    std::string body = {};
    // A remark for the output.
    std::string note = {};
    std::string type = "text/plain; charset=utf-8";
    // For downloads: the file's name and size. The body is repeated up to that size.
    std::string fileName = {};
    std::optional<std::uint64_t> size = {};
    // The first byte to send. The client already has the bytes before it.
    std::uint64_t first = 0;
    // For a body that is too large for the memory: returns the bytes at this offset. It can throw to break
    // the connection.
    std::function<std::string_view(std::uint64_t offset)> read = {};
    // Called when the client has received everything.
    std::function<void()> onSent = {};
    // Whether to close the connection after the answer. Otherwise the client decides.
    bool closes = false;
};

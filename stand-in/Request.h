#pragma once

#include <boost/beast/http/buffer_body.hpp>
#include <boost/beast/http/parser.hpp>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "ClientStream.h"

// One HTTP request. Its body may have any size; whoever answers the request takes it piece by piece.
class Request {
public:
    using Header = http::request<http::buffer_body>;

    // Waits for the next one on the connection, and takes its header.
    Request(ClientStream& stream, beast::flat_buffer& received, Yield yield);

    const Header& header() const { return _parser.get(); }
    bool isSecure() const { return _stream.isSecure(); }
    std::string field(http::field name) const;
    // Without the query, "%20" and the like resolved.
    const std::string& path() const { return _path; }
    // This service, by the name under which the client knows it: "https://HOST:PORT", or "wss:...".
    std::string address(const std::string& scheme = "http") const;
    // A value of the query.
    std::optional<std::string> value(std::string_view name) const;
    // Path and query as they may be shown: values of a query can be secrets.
    const std::string& name() const { return _name; }

    using Take = std::function<void(std::string_view piece)>;
    void receiveBody(const Take& take);
    // Nothing when it is longer than a request that is kept in memory may be.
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
    // What the printed line says of it.
    std::string note = {};
    std::string type = "text/plain; charset=utf-8";
    // For downloads: the name of the file, and its size. The body is sent over and over up to that.
    std::string fileName = {};
    std::optional<std::uint64_t> size = {};
    // How much of it the client has already.
    std::uint64_t first = 0;
    // A body that is too long for the memory: what comes from there on. It ends the connection by throwing.
    std::function<std::string_view(std::uint64_t offset)> read = {};
    // The client has all of it.
    std::function<void()> onSent = {};
    // The connection afterwards; otherwise it stays open when the client wants that.
    bool closes = false;
};

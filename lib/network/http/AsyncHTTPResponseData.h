#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>

#include <boost/system/error_code.hpp>

#include "common/logging/Logger.h"
#include "network/URL.h"
#include "network/http/HTTPHeaders.h"
#include "network/http/IHTTPConnection.h"
#include "network/socket/ReceiveBuffer.h"

namespace network {

// Reads the answer to a request from pieces of any size, and knows when it is complete. Logs what is wrong
// with a broken answer.
class AsyncHTTPResponseData final {
public:
    using Error = boost::system::error_code;

    AsyncHTTPResponseData(URL url, std::string method);
    ~AsyncHTTPResponseData();

    // Where to put the next bytes. Only while the answer is not complete.
    ReceiveBuffer::Room room();
    void commit(std::size_t size);
    // No more bytes will come, for this reason. The end of the stream may be the proper end of the answer.
    void end(const Error& reason);

    bool hasBegun() const { return _hasBegun; }
    bool isDone() const { return _stage == Stage::Done; }
    // The server's status, or the client's code for a failure.
    HTTPStatusCode status() const { return _failure.value_or(static_cast<HTTPStatusCode>(_status)); }
    std::unique_ptr<IHTTPResponse> takeResponse();
    const HTTPHeaders& headers() const { return _headers; }
    // Whether the server wants to close the connection, or its state is unclear.
    bool ShouldCloseConnection() const;
    // Whether the connection now carries another protocol than HTTP.
    bool isHandedOver() const;
    // The bytes that came after the answer.
    std::string takeRest() { return std::move(_text); }

private:
    enum class Stage { StatusLine, Headers, FixedBody, ChunkedBody, OpenBody, Done };
    struct Chunks;

    bool hasBody() const;
    // Each returns whether the reading got further with the bytes received.
    bool takeStatusLine();
    bool takeHeaders();
    bool takeBody();
    bool takeChunks();
    bool ParseStatusLine(const std::string& line);
    void ParseHeaders(const std::string& block);
    void startBody();
    void fail(const Error& reason);
    std::string stageText() const;

    common::Logger _logger{"AsyncHTTPResponseData"};
    const URL _url;
    const std::string _method;
    Stage _stage = Stage::StatusLine;
    std::optional<HTTPStatusCode> _failure;
    bool _hasBegun = false;

    // Bytes that were received and not read yet.
    std::string _text;
    std::array<char, 16 * 1024> _piece;

    enum class Version { Other, HTTP10, HTTP11 } _version = Version::Other;
    unsigned _status = 0;
    HTTPHeaders _headers;
    ReceiveBuffer _body;
    std::unique_ptr<Chunks> _chunks;
    // The end of the answer is uncertain, so the connection can't be used again.
    bool _isLengthDoubtful = false;
};

} // namespace network

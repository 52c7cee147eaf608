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

// Takes in the answer to a request as it comes, in pieces of any size, and knows when it is whole. Tells in
// the log what is wrong with one that is not.
class AsyncHTTPResponseData final {
public:
    using Error = boost::system::error_code;

    AsyncHTTPResponseData(URL url, std::string method);
    ~AsyncHTTPResponseData();

    // Where the next bytes go, until it is done.
    ReceiveBuffer::Room room();
    void commit(std::size_t size);
    // No more will come, for this reason. The end of the stream may be the proper end of the answer.
    void end(const Error& reason);

    bool hasBegun() const { return _hasBegun; }
    bool isDone() const { return _stage == Stage::Done; }
    // Of the server, or why there is none.
    HTTPStatusCode status() const { return _failure.value_or(static_cast<HTTPStatusCode>(_status)); }
    std::unique_ptr<IHTTPResponse> takeResponse();
    const HTTPHeaders& headers() const { return _headers; }
    // Whether the server wants it closed, or has left it in a state that nobody knows.
    bool ShouldCloseConnection() const;
    // From here on, the connection carries something else than HTTP.
    bool isHandedOver() const;
    // What has come behind the answer.
    std::string takeRest() { return std::move(_text); }

private:
    enum class Stage { StatusLine, Headers, FixedBody, ChunkedBody, OpenBody, Done };
    struct Chunks;

    bool hasBody() const;
    // Whether it got further with what has come.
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

    // What has come and is not understood yet.
    std::string _text;
    std::array<char, 16 * 1024> _piece;

    enum class Version { Other, HTTP10, HTTP11 } _version = Version::Other;
    unsigned _status = 0;
    HTTPHeaders _headers;
    ReceiveBuffer _body;
    std::unique_ptr<Chunks> _chunks;
    // Where it ends is a guess.
    bool _isLengthDoubtful = false;
};

} // namespace network

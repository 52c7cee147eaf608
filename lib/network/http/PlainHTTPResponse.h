/*
 * Holds the headers and body of an answer that was read completely, so that they can be used
 * without the connection.
 */
#pragma once

#include "network/http/HTTPHeaders.h"
#include "network/http/IHTTPConnection.h"

namespace network {

class PlainHTTPResponse final : public IHTTPResponse {
public:
    PlainHTTPResponse(HTTPHeaders headers, Bytes body)
        : _headers(std::move(headers)), _body(std::move(body)) {}

    std::string GetHeader(const std::string& name) const override { return FindHeader(_headers, name); }
    // Keeps the order of the message and returns repeated headers, such as several "Set-Cookie"
    // lines, where GetHeader() gives only the first.
    std::vector<std::string> GetHeaders(const std::string& name) const override {
        std::vector<std::string> values;
        for (const auto& [each, value] : _headers) {
            if (common::equalsIgnoringCase(each, name)) values.push_back(value);
        }
        return values;
    }
    const HTTPHeaders& AllHeaders() const override { return _headers; }
    Bytes TakeBody() override { return std::exchange(_body, {}); }

private:
    const HTTPHeaders _headers;
    Bytes _body;
};

} // namespace network

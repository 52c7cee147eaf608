#pragma once

#include <cstdint>
#include <functional>
#include <string_view>

#include "network/http/HTTPHeaders.h"
#include "network/http/IHTTPConnection.h"

namespace network {

struct URL;

class AsyncHTTPRequest final : public IHTTPRequest {
public:
    void AddHeader(const std::string& name, const std::string& value) override {
        headers.emplace_back(name, value);
    }
    void SetTLSMode(TLSMode mode) override { tlsMode = mode; }
    void SetMethod(const std::string& text) override { method = text; }
    void SetContentType(const std::string& type) override { contentType = type; }
    void SetBody(Bytes bytes) override { body = std::move(bytes); }

    bool usesTLS(const URL& url) const;
    std::string effectiveMethod() const;

    TLSMode tlsMode = TLSMode::ByScheme;
    std::string method;
    std::string contentType;
    HTTPHeaders headers;
    Bytes body;
    // Reads the next piece of a body that is too large for the memory. The piece stays valid until the next
    // call. It is only empty after `streamedSize` bytes.
    std::function<std::string_view()> readBody;
    std::int64_t streamedSize = 0;
    unsigned redirectsLeft = 5;
};

} // namespace network

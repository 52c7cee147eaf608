#pragma once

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
    unsigned redirectsLeft = 5;
};

} // namespace network

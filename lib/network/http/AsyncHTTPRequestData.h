#pragma once

#include <string>

#include "common/logging/Logger.h"
#include "network/URL.h"

namespace network {

class AsyncHTTPRequest;
class HTTPCookieStore;

// Writes the head of a request.
class AsyncHTTPRequestData final {
public:
    explicit AsyncHTTPRequestData(URL url) : _url(std::move(url)) {}

    // Returns the head up to the blank line before the body, and logs it without credentials.
    std::string WriteRequestHead(bool keepAlive, const AsyncHTTPRequest& request,
                                 const HTTPCookieStore& cookies);

private:
    common::Logger _logger{"AsyncHTTPRequestData"};
    const URL _url;
};

} // namespace network

#pragma once

#include <string>

#include "common/logging/Logger.h"
#include "network/URL.h"

namespace network {

class AsyncHTTPRequest;
class HTTPCookieStore;

// What a request looks like on its way.
class AsyncHTTPRequestData final {
public:
    explicit AsyncHTTPRequestData(URL url) : _url(std::move(url)) {}

    // Up to the blank line before the body. It is logged without what only the server may know.
    std::string WriteRequestHead(bool keepAlive, const AsyncHTTPRequest& request,
                                 const HTTPCookieStore& cookies);

private:
    common::Logger _logger{"AsyncHTTPRequestData"};
    const URL _url;
};

} // namespace network

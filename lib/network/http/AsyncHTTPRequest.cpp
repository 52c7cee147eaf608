#include "network/http/AsyncHTTPRequest.h"

#include "network/URL.h"

namespace network {

bool AsyncHTTPRequest::usesTLS(const URL& url) const {
    if (tlsMode != TLSMode::ByScheme) return tlsMode == TLSMode::Always;
    return url.port == 443 || url.scheme == "https";
}

std::string AsyncHTTPRequest::effectiveMethod() const {
    if (!method.empty()) return method;
    return body.empty() ? "GET" : "POST";
}

} // namespace network

#include "network/http/AsyncHTTPRequestData.h"

#include <algorithm>
#include <sstream>

#include "common/logging/Masking.h"
#include "network/http/AsyncHTTPRequest.h"
#include "network/http/HTTPCookieStore.h"

namespace network {
namespace {

constexpr auto newLine = "\r\n";

std::string hostOf(const URL& url) {
    if (url.port == DefaultPort(url.scheme)) return url.host;
    return url.host + ':' + std::to_string(url.port);
}

std::string targetOf(const URL& url, bool isConnect) {
    if (isConnect) return url.host + ':' + std::to_string(url.port);
    std::ostringstream target;
    WriteRequestTarget(target, url.RequestPath(), url.query, {});
    return target.str();
}

const char* persistence(bool keepAlive, bool isConnect) {
    if (isConnect) return keepAlive ? "Proxy-Connection: keep-alive\r\n" : "";
    return keepAlive ? "Connection: keep-alive\r\n" : "Connection: close\r\n";
}

} // namespace

std::string AsyncHTTPRequestData::WriteRequestHead(bool keepAlive, const AsyncHTTPRequest& request,
                                                   const HTTPCookieStore& cookies) {
    const auto method = request.effectiveMethod();
    const bool isConnect = common::equalsIgnoringCase(method, "CONNECT");
    const auto target = targetOf(_url, isConnect);

    std::ostringstream head;
    head << " HTTP/1.1\r\nHost: " << hostOf(_url) << newLine;
    if (!isConnect) head << "Accept: */*\r\n";
    if (!request.body.empty() || request.readBody) {
        head << "Content-Type: "
             << (request.contentType.empty() ? "application/octet-stream" : request.contentType) << newLine
             << "Content-Length: " << (request.readBody ? request.streamedSize : request.body.size())
             << newLine;
    }
    if (FindHeader(request.headers, "Connection").empty()) head << persistence(keepAlive, isConnect);

    auto text = method + ' ' + target + head.str();
    auto shown = method + ' ' + common::maskUrl(target) + head.str();
    for (const auto& [name, value] : request.headers) {
        text += name + ": " + value + newLine;
        shown += name + ": " + (IsCredential(name) ? common::maskedValue : value) + newLine;
    }
    shown.erase(std::remove(shown.begin(), shown.end(), '\r'), shown.end());
    _logger.debug("HTTP request headers:\n%s", shown.c_str());

    if (const auto cookie = cookies.GetCookieHeader(_url); !cookie.empty()) {
        text += "Cookie: " + cookie + newLine;
        _logger.debug("HTTP 'Cookie' request headers omitted from log.");
    }
    return text + newLine;
}

} // namespace network

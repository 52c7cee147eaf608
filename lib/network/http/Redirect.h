#pragma once

#include <optional>
#include <string>

#include "network/URL.h"

namespace network {

class AsyncHTTPRequest;

// Where a "Location" leads to that stands in an answer from this address. Nothing when it names no place that
// can be asked over HTTP.
std::optional<URL> ResolveLocation(const URL& from, const std::string& location);

// Makes the request one for the new address: credentials are only for the server that they were meant for.
void Redirect(AsyncHTTPRequest& request, const URL& from, const URL& to);

} // namespace network

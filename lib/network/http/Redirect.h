#pragma once

#include <optional>
#include <string>

#include "network/URL.h"

namespace network {

class AsyncHTTPRequest;

// The address that a "Location" header leads to, in an answer from the address `from`. Nothing when it can't
// be reached over HTTP.
std::optional<URL> ResolveLocation(const URL& from, const std::string& location);

// Prepares the request for the new address. Credentials are removed when the server changes.
void Redirect(AsyncHTTPRequest& request, const URL& from, const URL& to);

} // namespace network

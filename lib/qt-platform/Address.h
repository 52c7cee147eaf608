#pragma once

#include <string>

// Whether a session may be opened at this address: its host, as IHttpQuery and IWebSocket read it, belongs to
// the service, and it names no user.
bool isAllowedAddress(const std::string& address);

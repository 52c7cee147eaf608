#pragma once

#include <string_view>

namespace common {

// Whether a host is one of the maker's servers: its name ends with a domain of the deployment.
bool isAllowedHost(std::string_view host);

// Whether an address leads to such a host by TLS, and is written so simply that all programs read the same
// host in it.
//
// Check each address that comes from a file, an answer or a message before it is opened.
bool isServiceAddress(std::string_view address);

// The same for the server of logs, telemetry and crash reports. It may have another domain.
bool isMonitoringAddress(std::string_view address);

// The same for the server to which an agent connects.
bool isAgentAddress(std::string_view address);

} // namespace common

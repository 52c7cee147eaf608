#pragma once

#include <string_view>

namespace common {

// Whether a host belongs to the service: one below a domain of its installation, letter by letter.
bool isAllowedHost(std::string_view host);

// Whether an address leads to such a host and over TLS, and is written so plainly that every reader finds the
// same host.
//
// Asked wherever an address is opened, since it comes out of a file, an answer or a message.
bool isServiceAddress(std::string_view address);

// The same for the server of logs, telemetry and crash reports, which need not be below those domains.
bool isMonitoringAddress(std::string_view address);

// And for where an agent links itself to.
bool isAgentAddress(std::string_view address);

} // namespace common

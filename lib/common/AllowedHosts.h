#pragma once

#include <string_view>

namespace common {

// Whether a host belongs to the service: one below a domain of its installation, letter by letter.
bool isAllowedHost(std::string_view host);

// Whether an address leads to such a host and over TLS: https:// or wss://. It has to be written so plainly
// that every reader finds the same host in it, and names no user.
//
// Addresses come out of files, answers and messages. Who is about to open one, or to send something there,
// asks here, however often it has been asked before.
bool isServiceAddress(std::string_view address);

// The same for the server of logs, telemetry and crash reports, which need not be below those domains.
bool isMonitoringAddress(std::string_view address);

// And for where an agent links itself to.
bool isAgentAddress(std::string_view address);

} // namespace common

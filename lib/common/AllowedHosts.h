#pragma once

#include <string_view>

namespace common {

// Whether a session may be opened with this host: one below a domain of the service's installation, letter by
// letter. Take the host from the very address that is then opened.
bool isAllowedHost(std::string_view host);

} // namespace common

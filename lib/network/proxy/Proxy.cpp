#include "network/proxy/Proxy.h"

#include "system/ConsoleUser.h"
#include "text/IgnoreCase.h"

namespace network {

std::string Proxy::name() const {
    const auto address = common::toLowerAscii(host);
    return (address.find(':') == address.npos ? address : '[' + address + ']') + ':' + std::to_string(port);
}

bool Proxy::isFor(const common::util::AsConsoleUser& console) const {
    return user.empty() || !console.isOther() || console.name() == user;
}

} // namespace network

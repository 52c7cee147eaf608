#include "common/AllowedHosts.h"

#include <algorithm>
#include <iterator>

#include "deployment/Settings.h"

namespace common {
namespace {

constexpr bool areDomains() {
    for (const auto suffix : deployment::allowedDomainSuffixes) {
        if (suffix.size() < 2 || suffix.front() != '.') return false;
    }
    return true;
}
static_assert(areDomains(),
              "without its dot, a suffix would also allow other domains that end in the same letters");

} // namespace

bool isAllowedHost(std::string_view host) {
    const auto& suffixes = deployment::allowedDomainSuffixes;
    return std::any_of(std::begin(suffixes), std::end(suffixes), [&](std::string_view suffix) {
        return host.size() >= suffix.size() && host.substr(host.size() - suffix.size()) == suffix;
    });
}

} // namespace common

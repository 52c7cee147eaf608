/*
 * Decides by text alone whether an address may be used, without resolving any name. An address is
 * split into scheme, host, port and rest, and its host must end with a configured suffix. The
 * monitoring and agent checks accept, besides that, an address that equals their own setting
 * exactly.
 */
#include "common/AllowedHosts.h"

#include <algorithm>
#include <iterator>

#include "deployment/Settings.h"
#include "text/IgnoreCase.h"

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

constexpr auto npos = std::string_view::npos;
constexpr std::string_view digits = "0123456789";
constexpr std::string_view hostCharacters = "abcdefghijklmnopqrstuvwxyz0123456789.-";

bool isConfigured(std::string_view address, std::string_view setting) {
    // An unset address must match nothing, or an empty address would be accepted.
    return !setting.empty() && address == setting;
}

} // namespace

bool isAllowedHost(std::string_view host) {
    const auto& suffixes = deployment::allowedDomainSuffixes;
    return std::any_of(std::begin(suffixes), std::end(suffixes), [&](std::string_view suffix) {
        return host.size() >= suffix.size() && host.substr(host.size() - suffix.size()) == suffix;
    });
}

bool isServiceAddress(std::string_view address) {
    const auto mark = address.find("://");
    if (mark == npos) return false;
    const auto scheme = address.substr(0, mark);
    if (!equalsIgnoringCase(scheme, "https") && !equalsIgnoringCase(scheme, "wss")) return false;

    auto rest = address.substr(mark + 3);
    const auto host = rest.substr(0, rest.find_first_not_of(hostCharacters));
    rest.remove_prefix(host.size());
    // Skips the port: ":443/x" leaves "/x". With digits up to the end the search gives npos, which
    // is cut to the length.
    if (!rest.empty() && rest.front() == ':')
        rest.remove_prefix(std::min(rest.find_first_not_of(digits, 1), rest.size()));
    return isAllowedHost(host) && (rest.empty() || rest.find_first_of("/?#") == 0);
}

bool isMonitoringAddress(std::string_view address) {
    return isServiceAddress(address) || isConfigured(address, deployment::productionMonitoringUrl) ||
           isConfigured(address, deployment::developmentMonitoringUrl);
}

bool isAgentAddress(std::string_view address) {
    return isServiceAddress(address) || isConfigured(address, deployment::agentEndpoint);
}

} // namespace common

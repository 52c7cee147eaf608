#include "support/ReachedAgent.h"

#include <stdexcept>

#include "support/UserProxy.h"

namespace {

// With a proxy, uses a name that only the proxy knows.
std::string addressOf(const StandIn& servers, bool isBehindProxy) {
    const auto url = servers.url();
    return isBehindProxy ? "https://service.test" + url.substr(url.rfind(':')) : url;
}

} // namespace

ReachedAgent::ReachedAgent(const ServerProcess* proxy, const std::string& more)
    : client(addressOf(servers, proxy != nullptr), more) {
    trustAuthority();
    if (proxy) setUserProxy("127.0.0.1:" + std::to_string(proxy->port()));
    servers.tell("admit any");
}

void ReachedAgent::start() const {
    if (client.waitForExit(client.start(InstalledAgent::program, {"-regsvc"})) != 0u ||
        !shows("devices", "Windows 10"))
        throw std::runtime_error("the agent is not within reach");
}

bool ReachedAgent::shows(const std::string& question, const std::string& part) const {
    return Installation::waitFor([&] { return servers.tell(question).find(part) != std::string::npos; });
}

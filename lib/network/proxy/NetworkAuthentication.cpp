#include <algorithm>

#include "network/proxy/BasicAuthentication.h"
#include "network/proxy/DigestAuthentication.h"
#include "network/proxy/NTLMAuthentication.h"
#include "text/IgnoreCase.h"

namespace network {
namespace {

using Method = SocketSignals::ProxyAuthenticationMethod;
using Account = std::shared_ptr<ProxyAccount>;

// The safest scheme stands first.
constexpr struct {
    const char* name;
    Method method;
    std::unique_ptr<INetworkAuthentication> (*create)(Account, const std::string& address);
} schemes[] = {
    {"NTLM", Method::NTLM,
     [](Account account, const std::string&) -> std::unique_ptr<INetworkAuthentication> {
         return std::make_unique<NTLMAuthentication>(std::move(account));
     }},
    {"Digest", Method::Digest,
     [](Account account, const std::string& address) -> std::unique_ptr<INetworkAuthentication> {
         return std::make_unique<DigestAuthentication>(std::move(account), address);
     }},
    {"Basic", Method::Basic,
     [](Account account, const std::string&) -> std::unique_ptr<INetworkAuthentication> {
         return std::make_unique<BasicAuthentication>(std::move(account));
     }},
};

} // namespace

int ChooseAuthenticationScheme(const std::vector<std::string>& offered) {
    for (const auto& scheme : schemes) {
        const auto found = std::find_if(offered.begin(), offered.end(), [&](const std::string& name) {
            return common::equalsIgnoringCase(name, scheme.name);
        });
        if (found != offered.end()) return static_cast<int>(found - offered.begin());
    }
    return -1;
}

std::unique_ptr<INetworkAuthentication> CreateAuthentication(Account account, const std::string& address,
                                                             const std::string& name) {
    for (const auto& scheme : schemes) {
        if (common::equalsIgnoringCase(name, scheme.name)) return scheme.create(std::move(account), address);
    }
    return nullptr;
}

Method ToProxyAuthenticationMethod(const std::string& name) {
    for (const auto& scheme : schemes) {
        if (name == scheme.name) return scheme.method;
    }
    return Method::None;
}

} // namespace network

#include <algorithm>

#include "network/proxy/BasicAuthentication.h"
#include "network/proxy/DigestAuthentication.h"
#include "network/proxy/NTLMAuthentication.h"
#include "text/IgnoreCase.h"

namespace network {
namespace {

using Method = SocketSignals::ProxyAuthenticationMethod;
using Credentials = std::shared_ptr<INetworkConnectivity>;

// The safest first.
constexpr struct {
    const char* name;
    Method method;
    std::unique_ptr<INetworkAuthentication> (*create)(Credentials, const std::string& address);
} schemes[] = {
    {"NTLM", Method::NTLM,
     [](Credentials credentials, const std::string&) -> std::unique_ptr<INetworkAuthentication> {
         return std::make_unique<NTLMAuthentication>(std::move(credentials));
     }},
    {"Digest", Method::Digest,
     [](Credentials credentials, const std::string& address) -> std::unique_ptr<INetworkAuthentication> {
         return std::make_unique<DigestAuthentication>(std::move(credentials), address);
     }},
    {"Basic", Method::Basic,
     [](Credentials credentials, const std::string&) -> std::unique_ptr<INetworkAuthentication> {
         return std::make_unique<BasicAuthentication>(std::move(credentials));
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

std::unique_ptr<INetworkAuthentication> CreateAuthentication(Credentials credentials,
                                                             const std::string& address,
                                                             const std::string& name) {
    for (const auto& scheme : schemes) {
        if (common::equalsIgnoringCase(name, scheme.name))
            return scheme.create(std::move(credentials), address);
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

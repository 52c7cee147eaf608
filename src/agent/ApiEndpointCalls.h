#pragma once

#include <map>
#include <utility>

#include "agent/IApiEndpointCalls.h"
#include "common/logging/Logger.h"
#include "qt-platform/IHttpQuery.h"
#include "qt-platform/QtOwned.h"

class IQtNetworkPlugin;

namespace solvane::unattended {

// Lives on the main thread. Its destructor drops all requests.
class ApiEndpointCalls final : public IApiEndpointCalls {
public:
    // The addresses of the vaults by environment.
    using Vaults = std::map<std::string, std::string>;
    static const Vaults deployedVaults;

    // The platform must outlive the object.
    explicit ApiEndpointCalls(IQtNetworkPlugin& platform, Vaults vaults = deployedVaults)
        : _platform(platform), _vaults(std::move(vaults)) {}

    bool requestAppletDownloadParam(const std::string& baseUrl, const std::string& pinCode,
                                    Answer<vdkcommands::DownloadApplet> answer) override;
    bool requestUnattendedUpdateParams(const std::string& baseUrl,
                                       Answer<vdkcommands::UpdateYourself> answer) override;
    bool requestRemoteExecutionUpdateParams(const std::string& url,
                                            Answer<ExternalFeatureModuleUpdateParams> answer) override;
    bool requestExternalFeatureModuleUpdateParams(const std::string& url,
                                                  Answer<ExternalFeatureModuleUpdateParams> answer) override;
    bool requestZeroTrustVault(const std::string& environment, const std::string& accessToken,
                               Answer<std::vector<ZeroTrustVaultEntry>> answer) override;
    bool requestAwsHealthCheck(const std::string& healthUrl, const std::string& region,
                               std::function<void(AwsRegionStatus status)> answer) override;

private:
    using Headers = std::map<std::string, std::string>;
    using OnError = std::function<void(const std::string& url, IHttpQuery::Error error)>;
    using OnReply = std::function<void(const std::string& body)>;

    bool isGiven(const std::string& url);
    // Calls either `onReply` or `onError`.
    void get(const std::string& url, OnReply onReply, OnError onError, const Headers& headers = {});
    template <typename Result>
    OnError failure(const Answer<Result>& answer);
    void requestPackage(const std::string& url, const Answer<ExternalFeatureModuleUpdateParams>& answer,
                        OnError onError);
    AwsRegionStatus regionStatus(const std::string& region, const std::string& json);

    IQtNetworkPlugin& _platform;
    const Vaults _vaults;
    common::Logger _logger{"ApiEndpointCalls"};
    // The open requests by number.
    std::map<std::int32_t, QtOwned<IHttpQuery>> _queries;
    std::int32_t _nextRequestNumber = 0;
};

} // namespace solvane::unattended

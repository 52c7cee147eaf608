#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "agent/BackendMessages.h"

namespace solvane::unattended {

// The newest package of a helper program.
struct ExternalFeatureModuleUpdateParams {
    std::string version;
    std::string url;
};

// A key that was allowed or forbidden for this computer. Members that the vault does not send stay empty.
struct ZeroTrustVaultEntry {
    std::int32_t id = 0;
    std::string userId;
    std::string addedAt;
    std::int32_t verifiedById = 0;
    std::int32_t lastSeenId = 0;
    std::string requestorPublicKey;
    std::string requestorSignature;
    std::string verifierSignature;
    std::string blockchainSignature;
    std::uint8_t operation = 0;
    std::uint8_t keyType = 0;
    std::int32_t version = 0;
};

// The agent's HTTP requests. Each returns whether it was sent. If so, it calls `answer` once, on the main
// thread.
class IApiEndpointCalls {
public:
    enum class AwsRegionStatus { Healthy, Unhealthy, Unknown };
    template <typename Result>
    using Answer = std::function<void(bool ok, const Result& result)>;

    virtual ~IApiEndpointCalls() = default;

    // The answer has no address if there is no session with this PIN.
    virtual bool requestAppletDownloadParam(const std::string& baseUrl, const std::string& pinCode,
                                            Answer<vdkcommands::DownloadApplet> answer) = 0;
    // The answer has no address if the agent is up to date.
    virtual bool requestUnattendedUpdateParams(const std::string& baseUrl,
                                               Answer<vdkcommands::UpdateYourself> answer) = 0;
    // For these two, the address must end with a slash.
    virtual bool requestRemoteExecutionUpdateParams(const std::string& url,
                                                    Answer<ExternalFeatureModuleUpdateParams> answer) = 0;
    virtual bool requestExternalFeatureModuleUpdateParams(
        const std::string& url, Answer<ExternalFeatureModuleUpdateParams> answer) = 0;
    // The environment is "prd", "stg", "dev" or "poc".
    virtual bool requestZeroTrustVault(const std::string& environment, const std::string& accessToken,
                                       Answer<std::vector<ZeroTrustVaultEntry>> answer) = 0;
    virtual bool requestAwsHealthCheck(const std::string& healthUrl, const std::string& region,
                                       std::function<void(AwsRegionStatus status)> answer) = 0;
};

} // namespace solvane::unattended

#pragma once

#include <functional>
#include <string>

#include "agent/BackendMessages.h"

namespace solvane::unattended {

// The agent's plain requests beside its link. Each says at once whether it was sent; only then the answer
// comes, once, on the main thread.
class IApiEndpointCalls {
public:
    enum class AwsRegionStatus { Healthy, Unhealthy, Unknown };
    template <typename Result>
    using Answer = std::function<void(bool ok, const Result& result)>;

    virtual ~IApiEndpointCalls() = default;

    // What the session with this PIN starts from.
    virtual bool requestAppletDownloadParam(const std::string& baseUrl, const std::string& pinCode,
                                            Answer<vdkcommands::DownloadApplet> answer) = 0;
    // No address for an agent that is up to date.
    virtual bool requestUnattendedUpdateParams(const std::string& baseUrl,
                                               Answer<vdkcommands::UpdateYourself> answer) = 0;
    virtual bool requestAwsHealthCheck(const std::string& healthUrl, const std::string& region,
                                       std::function<void(AwsRegionStatus status)> answer) = 0;
};

} // namespace solvane::unattended

#pragma once

#include "agent/IApiEndpointCalls.h"

// Servers that answer no request of the agent. A test overrides the requests that it needs.
struct SilentCalls : solvane::unattended::IApiEndpointCalls {
    using Update = solvane::unattended::ExternalFeatureModuleUpdateParams;

    bool requestAppletDownloadParam(const std::string&, const std::string&,
                                    Answer<solvane::unattended::vdkcommands::DownloadApplet>) override {
        return false;
    }
    bool requestUnattendedUpdateParams(const std::string&,
                                       Answer<solvane::unattended::vdkcommands::UpdateYourself>) override {
        return false;
    }
    bool requestRemoteExecutionUpdateParams(const std::string&, Answer<Update>) override { return false; }
    bool requestExternalFeatureModuleUpdateParams(const std::string&, Answer<Update>) override {
        return false;
    }
    bool requestZeroTrustVault(const std::string&, const std::string&,
                               Answer<std::vector<solvane::unattended::ZeroTrustVaultEntry>>) override {
        return false;
    }
    bool requestAwsHealthCheck(const std::string&, const std::string&,
                               std::function<void(AwsRegionStatus)>) override {
        return false;
    }
};

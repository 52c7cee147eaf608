#pragma once

#include <string>

#include "common/events/Delegate.h"

namespace solvane::unattended {

struct ExternalFeatureModuleCommand {
    // For the log.
    std::string label;
    // "AlertsModule", "PatchManagementModule" or "AntivirusModule".
    std::string moduleName;
    // Sent to the module unchanged.
    std::string command;
};

class IExternalFeatureModuleControllerDelegate {
public:
    virtual ~IExternalFeatureModuleControllerDelegate() = default;
    // The answer comes by IExternalFeatureModuleController::onTokenReceived.
    virtual void requestToken() = 0;
};

// Runs the agent's modules. Lives on the main thread.
class IExternalFeatureModuleController : public common::Delegate<IExternalFeatureModuleControllerDelegate> {
public:
    virtual void start() = 0;
    // They can't be started again.
    virtual void stop() = 0;
    virtual void forwardCommand(const ExternalFeatureModuleCommand& command) = 0;
    virtual void onTokenReceived(const std::string& token) = 0;
};

} // namespace solvane::unattended

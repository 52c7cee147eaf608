#pragma once

#include <cstdint>
#include <functional>
#include <string>

namespace solvane::unattended {

// A program that runs for as long as the agent does.
class IExternalFeatureModule {
public:
    enum class FeatureModuleState : std::int32_t {
        Failed,
        Downloading,
        Downloaded,
        Installing,
        Installed,
        Running,
        Stopped
    };

    virtual ~IExternalFeatureModule() = default;

    // The installed one; empty when there is none.
    virtual std::string getVersion() const = 0;
    virtual FeatureModuleState getState() const = 0;
    virtual void setState(FeatureModuleState state) = 0;
    virtual void setVersion(const std::string& version) = 0;

    // Only when it is installed or has been stopped. From then on it is started again when it ends.
    virtual void start() = 0;
    // Asks the program to end, and ends it when it takes too long. Then calls back, at once when none runs.
    virtual void stop(std::function<void()> stopped) = 0;
    // Blocks until the program has ended that was asked to.
    virtual void finishStopping() = 0;
    virtual void sendCommand(const std::string& command) = 0;
};

} // namespace solvane::unattended

#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "agent/helpers/FileBasedIpc.h"
#include "agent/helpers/HelperProcess.h"
#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "session/Worker.h"

namespace solvane::unattended {

// A program that runs as long as the agent does. It has a folder of its own, with one for each version, and
// another for what it is told.
//
// Lives on the main thread.
class ExternalFeatureModule {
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
    struct Settings {
        std::string version;
        // The module's own name, also that of its folder.
        std::string name;
        std::string companyId;
        std::string hostId;
        std::string referencePublicKeyHash;
        std::filesystem::path tokenFile;
    };

    static std::filesystem::path folderOf(const std::string& name);
    // The same in each version's folder.
    static std::string programOf(const std::string& name) { return name + ".exe"; }

    // The other two outlive it.
    ExternalFeatureModule(Settings settings, service::Worker& worker, common::IMainLoop& loop);
    ~ExternalFeatureModule();

    // The installed one; empty when there is none.
    std::string getVersion() const { return _settings.version; }
    FeatureModuleState getState() const { return _state; }
    void setState(FeatureModuleState state) { _state = state; }
    void setVersion(const std::string& version) { _settings.version = version; }

    // Only when it is installed or has been stopped. From then on it is started again when it ends.
    void start();
    // Asks the program to end, and ends it when it takes too long. Then calls back, at once when none runs.
    void stop(std::function<void()> stopped);
    // Blocks until the program has ended that was asked to.
    void finishStopping();
    void sendCommand(const std::string& command) { _ipc.send(command); }

private:
    using Clock = std::chrono::steady_clock;

    void launch();
    void launchChecked(bool isOurs);
    void launchLater();
    void terminate();
    void onEnd();
    std::vector<std::wstring> command() const;

    Settings _settings;
    const std::filesystem::path _folder;
    const std::string _program;
    service::Worker& _worker;
    common::Logger _logger{"ExternalFeatureModule"};
    common::metrics::LocalSocketMetricsCollector _metrics{_logger};
    FileBasedIpc _ipc;
    FeatureModuleState _state;
    HelperProcess _process;

    // Grows with each start and stop: what was planned before is void.
    int _plan = 0;
    // From its start until its end has been noticed.
    bool _isAlive = false;
    bool _isStopping = false;
    Clock::time_point _end;
    std::function<void()> _stopped;
};

} // namespace solvane::unattended

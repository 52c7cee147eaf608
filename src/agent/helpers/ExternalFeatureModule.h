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

// A program that runs as long as the agent does. Its folder has a subfolder for each version, and "IPC" for
// the agent's messages.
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
        // Of the module and of its folder.
        std::string name;
        std::string companyId;
        std::string hostId;
        std::string referencePublicKeyHash;
        std::filesystem::path tokenFile;
    };

    static std::filesystem::path folderOf(const std::string& name);
    static std::string programOf(const std::string& name) { return name + ".exe"; }

    // The worker and the loop must outlive the object.
    ExternalFeatureModule(Settings settings, service::Worker& worker, common::IMainLoop& loop);
    ~ExternalFeatureModule();

    // The installed version, or empty.
    std::string getVersion() const { return _settings.version; }
    FeatureModuleState getState() const { return _state; }
    void setState(FeatureModuleState state) { _state = state; }
    void setVersion(const std::string& version) { _settings.version = version; }

    // Does nothing unless the module is installed or stopped. When the program ends, it is started again
    // later.
    void start();
    // Asks the program to end, and ends it by force when it takes too long. Then calls `stopped`.
    void stop(std::function<void()> stopped);
    // Blocks until a program that is being stopped has ended.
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

    // Grows with each start and stop. Tasks with a lower number are void.
    int _plan = 0;
    // From the start of the program until this object has noticed its end.
    bool _isAlive = false;
    bool _isStopping = false;
    Clock::time_point _end;
    std::function<void()> _stopped;
};

} // namespace solvane::unattended

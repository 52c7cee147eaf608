#pragma once

#include <chrono>
#include <filesystem>
#include <memory>
#include <vector>

#include "agent/helpers/HelperProcess.h"
#include "agent/helpers/IExternalFeatureModule.h"
#include "agent/helpers/IIpc.h"
#include "common/logging/Logger.h"
#include "common/logging/MetricsCollector.h"
#include "session/Worker.h"

namespace solvane::unattended {

// Lives on the main thread. It has a folder of its own, with one for each version, and another for what it is
// told.
class ExternalFeatureModule final : public IExternalFeatureModule {
public:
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
    ~ExternalFeatureModule() override;

    std::string getVersion() const override { return _settings.version; }
    FeatureModuleState getState() const override { return _state; }
    void setState(FeatureModuleState state) override { _state = state; }
    void setVersion(const std::string& version) override { _settings.version = version; }

    void start() override;
    void stop(std::function<void()> stopped) override;
    void finishStopping() override;
    void sendCommand(const std::string& command) override { _ipc->send(command); }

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
    const std::unique_ptr<IIpc> _ipc;
    FeatureModuleState _state;
    HelperProcess _process;

    // An agent that was killed has left its module behind.
    bool _mayHavePredecessor = true;
    // Grows with each start and stop: what was planned before is void.
    int _plan = 0;
    // From its start until its end has been noticed.
    bool _isAlive = false;
    bool _isStopping = false;
    Clock::time_point _end;
    std::function<void()> _stopped;
};

} // namespace solvane::unattended

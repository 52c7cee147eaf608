#include "agent/helpers/ExternalFeatureModule.h"

#include <utility>

#include "agent/helpers/VersionFolder.h"
#include "common/Folders.h"
#include "common/logging/TelemetryTags.h"
#include "system/SessionProcesses.h"
#include "system/SignCertificate.h"
#include "text/Quoting.h"
#include "text/Text.h"

namespace solvane::unattended {

using namespace common::metrics;
using namespace std::chrono_literals;
using State = ExternalFeatureModule::FeatureModuleState;

namespace {

constexpr int minutesUntilRestart = 10;
// How long a module may take to end when it is asked to.
constexpr auto patience = 850ms;
// How long Windows may take to end a module by force.
constexpr auto longestEnd = 1s;
constexpr char terminateMessage[] = R"({"type":"TerminateApp"})";

} // namespace

std::filesystem::path ExternalFeatureModule::folderOf(const std::string& name) {
    return common::util::getModuleDirectory() / "externalmodules" / name;
}

ExternalFeatureModule::ExternalFeatureModule(Settings settings, service::Worker& worker,
                                             common::IMainLoop& loop)
    : _settings(std::move(settings)),
      _folder(folderOf(_settings.name)),
      _program(programOf(_settings.name)),
      _worker(worker),
      _ipc(_folder / "IPC"),
      _state(_settings.version.empty() ? State::Stopped : State::Installed),
      _process(loop, [this] { onEnd(); }) {}

ExternalFeatureModule::~ExternalFeatureModule() {
    stop({});
    finishStopping();
}

std::vector<std::wstring> ExternalFeatureModule::command() const {
    std::vector<std::wstring> command;
    for (const auto& argument :
         {(_folder / _settings.version / _program).string(), std::string("--Credentials:CompanyId"),
          _settings.companyId, std::string("--Credentials:HostId"), _settings.hostId,
          std::string("--Communication:IpcFolderPath"), (_folder / "IPC").string(),
          std::string("--Authentication:TokenFilePath"), _settings.tokenFile.string(),
          std::string("--ZeroTrust:ReferencePublicKeyHash"), _settings.referencePublicKeyHash})
        command.push_back(text::toWide(argument));
    return command;
}

void ExternalFeatureModule::start() {
    if (_state != State::Installed && _state != State::Stopped) {
        return _logger.warning(
            "Can not start external feature module %s, because it is not in a startable state.",
            _program.c_str());
    }
    _state = State::Running;
    std::error_code error;
    std::filesystem::permissions(_folder, std::filesystem::perms::owner_all, error);
    if (error) _logger.warning("Permission could not be set to path: %s", _folder.c_str());
    launch();
}

void ExternalFeatureModule::launch() {
    _worker.run(
        [folder = _folder, version = _settings.version, program = _program] {
            // The module of an agent that was killed still runs.
            common::wts::KillProcessesInFolder(folder, longestEnd);
            removeOtherVersions(folder, version, program);
            return common::util::hasOwnSigner(folder / version / program);
        },
        [this, plan = ++_plan](bool isOurs) {
            if (plan == _plan) launchChecked(isOurs);
        });
}

void ExternalFeatureModule::launchChecked(bool isOurs) {
    const auto command = this->command();
    const auto line = text::toUtf8(text::commandLine(command));
    _logger.debug("Start external module with arguments: %s", line.c_str());
    const auto error =
        isOurs ? _process.start(command, _folder / _settings.version) : std::string("Certificate mismatch");
    _isAlive = error.empty();
    if (_isAlive) {
        return _metrics.report({tags::unattendedExternalFeatureModuleStarting,
                                {{"modulename", _settings.name}, {names::version, _settings.version}}});
    }
    _logger.debug("Could not start module with command: %s, error: %s", line.c_str(), error.c_str());
    launchLater();
}

void ExternalFeatureModule::launchLater() {
    _logger.info("%s External module is finished, waiting %d minutes before restarting it.", _program.c_str(),
                 minutesUntilRestart);
    _worker.queue().push(
        [this, plan = _plan] {
            if (plan == _plan) launch();
        },
        minutesUntilRestart * 60'000);
}

void ExternalFeatureModule::stop(std::function<void()> stopped) {
    _stopped = std::move(stopped);
    if (_isStopping) return;
    ++_plan;
    if (!_isAlive) {
        if (_state == State::Running) _state = State::Stopped;
        if (_stopped) std::exchange(_stopped, {})();
        return;
    }
    _isStopping = true;
    _end = Clock::now() + patience;
    // If the module has just ended by itself, the next one would read this message and end.
    if (_process.isRunning()) _ipc.send(terminateMessage);
    _worker.queue().push(
        [this, plan = _plan] {
            if (plan == _plan && _isStopping) terminate();
        },
        std::chrono::milliseconds(patience).count());
}

void ExternalFeatureModule::finishStopping() {
    if (!_isStopping) return;
    const auto left = std::chrono::ceil<std::chrono::milliseconds>(_end - Clock::now());
    if (!_process.hasEndedWithin(left)) {
        terminate();
        _process.hasEndedWithin(longestEnd);
    }
    onEnd();
}

void ExternalFeatureModule::terminate() {
    _logger.warning("%s external module did not stop in time, terminating it forcefully.", _program.c_str());
    _process.terminate(STILL_ACTIVE);
}

void ExternalFeatureModule::onEnd() {
    _isAlive = false;
    const auto exitCode = _process.exitCode();
    _metrics.reportError({tags::unattendedExternalFeatureModuleTerminated,
                          {{"modulename", _settings.name},
                           {names::version, _settings.version},
                           {"error", "Exit code: " + std::to_string(exitCode)}}});
    if (!std::exchange(_isStopping, false)) return launchLater();
    if (exitCode != STILL_ACTIVE) _logger.debug("%s external module stopped in time.", _program.c_str());
    _logger.debug("External module finished: %s", _program.c_str());
    _state = State::Stopped;
    if (_stopped) std::exchange(_stopped, {})();
}

} // namespace solvane::unattended

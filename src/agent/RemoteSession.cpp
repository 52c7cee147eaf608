#include "agent/RemoteSession.h"

#include <filesystem>
#include <utility>

#include "common/params/Parameters.h"
#include "consent/CustomersWord.h"
#include "surroundings/Surroundings.h"
#include "system/SessionStore.h"
#include "system/Sessions.h"
#include "text/Random.h"

namespace solvane::unattended {

namespace {

// If the computer has not restarted by then, the session goes on.
constexpr std::int64_t longestRestartMs = 300'000;
constexpr std::int64_t lookMs = 60'000;
constexpr int mostLooksInVain = 10;

} // namespace

RemoteSession::RemoteSession(Host host, Events events) : _host(std::move(host)), _events(std::move(events)) {
    _host.queue.push(
        [this](bool& runAgain, std::uint32_t) {
            runAgain = true;
            lookForServers();
        },
        lookMs);
}

void RemoteSession::lookForServers() {
    const bool isLinked = _application && _application->isAccepted();
    _looksInVain = _params && !isLinked && _host.isOnline() ? _looksInVain + 1 : 0;
    if (_looksInVain < mostLooksInVain) return;
    _looksInVain = 0;
    _host.logger.warning("The session's servers don't answer, and those of the agent do: it is over");
    stop(StopType::ForcedSessionTakeover);
}

bool RemoteSession::hasParameters() {
    std::error_code unknown;
    return std::filesystem::exists(common::sessionFile, unknown);
}

bool RemoteSession::start() {
    if (!hasParameters()) {
        _host.logger.error("Session params not found.");
        return false;
    }
    if (_params || _isForGood) {
        _host.logger.error("SessionParams is not null, there could be an ongoing session");
        return false;
    }
    auto file = common::openMainFile(common::sessionFile, common::IParams::AccessLevel::ReadWrite);
    // In a new session, the customer's answers from the last one do not count.
    if (!file->hasValue(param::SessionSalt)) consent::CustomersWord::forgetAll();
    copyParameters(*file);
    // Params has a lock, since the screen capture and the elevation read them on their own threads.
    _params = std::make_unique<common::Params>();
    _params->addLayer(std::move(file), 0);
    push([this] { run(); });
    return true;
}

// Gives the session the parameters of the installation.
void RemoteSession::copyParameters(common::JsonFileParams& file) const {
    std::map<std::string, std::string> values{{param::SessionFromUA.name, "1"}};
    for (const auto& copied : std::initializer_list<param::Parameter>{
             param::ApplicationType, param::CompanyId, param::Encrypted, param::HostId, param::InstallationId,
             param::IpcOverLocalSocket, param::LogLevel, param::NoDel, param::Offline, param::Premium,
             param::Salt, param::Service, param::ServiceName, param::WtsRdpMode, param::WtsStartingSessionId,
             param::WtsStartingUsername})
        values[copied.name] = _host.params.getValue(copied);
    if (_host.params.hasValue(param::JingleLogLevel))
        values[param::JingleLogLevel.name] = _host.params.getValue(param::JingleLogLevel);
    if (!file.hasValue(param::SessionSalt)) values[param::SessionSalt.name] = common::util::generateUuid();
    file.setValues(values);
}

void RemoteSession::run() {
    if (_isForGood) return;
    const auto sessionId = _params->getValue(param::SessionId);
    _host.logger.setSessionId(sessionId);
    _host.params.setValue(param::SessionId, sessionId);
    _events.starting();
    // A new session starts without a pause.
    _pace.forgetStarts();
    launch();
    if (_application) _events.running();
}

void RemoteSession::launch() {
    // Destroyed first, or it would remove what the new one registers.
    _application.reset();
    _hasStopped = false;
    _launchedAt = helper::ComponentInfo::Clock::now();
    _pace.delayNextStart();
    _application = std::make_unique<service::ServiceApplication>(
        _host.scheduler, *_params, _host.platform, _host.environment, _host.safeStore,
        surroundings::createServersLink(_host.logger, _host.scheduler, _host.platform,
                                        helper::ApplicationType::Attended),
        _params->getBool(param::Offline, false) ? service::SessionHost::CustomersAgent
                                                : service::SessionHost::Agent);
    _application->setDelegate(this);
    if (_application->start()) return;
    _host.logger.error("ServiceApplication init failed.");
    giveUp();
}

void RemoteSession::end() {
    _host.logger.info("Session ended, cleanup session related configs.");
    _isOver = false;
    ++_plan;
    _application.reset();
    _params.reset();
    _host.logger.setSessionId({});
    _host.params.removeValue(param::SessionId);
    forget(_host.logger);
    _events.ended();
}

void RemoteSession::giveUp() {
    _application->giveUp();
    end();
}

void RemoteSession::forget(common::ILogger& logger) {
    common::SessionStore::remove();
    std::error_code error;
    std::filesystem::remove(common::sessionFile, error);
    if (error) logger.fatal("Failed to delete session params, error code: %s", error.message().c_str());
}

void RemoteSession::stop(StopType type) {
    push([this, type] {
        if (!_application) return;
        // A session that is about to start again ignores stopSession.
        _isOver = true;
        _hasStopped ? giveUp() : _application->stopSession(type);
    });
}

void RemoteSession::stopForGood(StopType type, std::function<void()> done) {
    _isForGood = true;
    if (!_application || _hasStopped) return done();
    _done = std::move(done);
    _application->stopSession(type);
}

void RemoteSession::release() {
    _isForGood = true;
    _application.reset();
    _params.reset();
    if (_isOver) forget(_host.logger);
}

void RemoteSession::applicationStopped() {
    _hasStopped = true;
    if (_done) push(std::exchange(_done, {}));
    // The technician may have restarted the computer. If another session takes over, it does not wait for
    // that.
    plan([this] { launchAgain(); }, _isOver ? 0 : longestRestartMs);
}

void RemoteSession::applicationFinished() {
    _isOver = true;
    plan([this] { end(); });
}

void RemoteSession::applicationReplaced() {
    push(_events.replaced);
}

void RemoteSession::applicationRestartNeeded() {
    using namespace std::chrono;
    const auto now = helper::ComponentInfo::Clock::now();
    if (now - _launchedAt > _pace.probation()) _pace.forgetStarts();
    const auto pause = _isOver || _pace.isRestartDue() ? 0ms : ceil<milliseconds>(_pace.nextStart() - now);
    plan([this] { launchAgain(); }, pause.count());
}

void RemoteSession::launchAgain() {
    if (_isOver) return giveUp();
    _host.logger.info("Session restart needed.");
    launch();
}

void RemoteSession::plan(std::function<void()> step, std::int64_t delayMs) {
    push(
        [this, plan = ++_plan, step = std::move(step)] {
            if (plan == _plan && !_isForGood) step();
        },
        delayMs);
}

void RemoteSession::push(std::function<void()> task, std::int64_t delayMs) {
    _host.queue.push(std::move(task), delayMs);
}

} // namespace solvane::unattended

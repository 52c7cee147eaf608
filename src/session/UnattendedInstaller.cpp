#include "session/UnattendedInstaller.h"

#include <utility>

#include "common/Folders.h"
#include "common/logging/Masking.h"
#include "common/params/CommandLineParams.h"
#include "common/params/Parameters.h"
#include "connection/Downloader.h"
#include "interprocess/IpcMessage.h"
#include "session/protocol/backend_generated.h"
#include "system/AgentPrograms.h"
#include "system/Commands.h"
#include "system/HelperParams.h"
#include "system/ProcessState.h"
#include "system/SessionProcesses.h"
#include "system/Sessions.h"
#include "system/SignedProgram.h"
#include "system/Users.h"
#include "text/Random.h"
#include "text/Text.h"
#include "wtsapi32.h"

namespace solvane::service {

using helper::ApplicationType;
using SolvaneProtocol::UnattendedInstallState;

namespace {

// The path of the installer that has been started.
constexpr char startedKey[] = "AgentInstaller";

std::filesystem::path installersFolder() {
    return common::util::getModuleDirectory() / "agent";
}

void removeInstaller() {
    std::error_code inUse;
    std::filesystem::remove_all(installersFolder(), inUse);
}

// A folder that other users of the computer can't write to.
std::filesystem::path makeFolder() {
    removeInstaller();
    const auto folder = installersFolder() / common::util::generateRandomString(8);
    return common::util::createPrivateDirectory(folder) ? std::filesystem::path() : folder;
}

// Whether an agent's programs have come to the disk after this installer.
bool hasInstalled(const std::filesystem::path& installer) {
    std::error_code missing;
    const auto begin = std::filesystem::last_write_time(installer, missing);
    for (const auto& agent : std::filesystem::directory_iterator(common::util::agentsFolder(), missing)) {
        if (std::filesystem::last_write_time(agent.path() / "VeyradeskUnattended.exe", missing) > begin)
            return true;
    }
    return false;
}

bool isAdministratorThere() {
    common::ScopedHandle token;
    return WTSQueryUserToken(common::wts::GetServedSession(), token.receive()) &&
           common::util::isUserAdmin(token.get());
}

} // namespace

UnattendedInstaller::UnattendedInstaller(ISessionController& session, consent::TechnicianRights& rights,
                                         interprocess::IIpcController& ipcController, common::IParams& params,
                                         common::ISafeStore& sessionStore, IQtNetworkPlugin& platform,
                                         common::ITaskScheduler& scheduler, std::function<bool()> isElevating)
    : _session(session),
      _rights(rights),
      _ipcController(ipcController),
      _params(params),
      _sessionStore(sessionStore),
      _isElevating(std::move(isElevating)),
      _downloader(common::Downloader::create(scheduler.createTaskQueue("UnattendedDownloader"), platform)),
      _worker(scheduler.createTaskQueue("UnattendedInstaller")),
      _installerEnd(scheduler.mainLoop(), [this] { onInstallerEnded(); }) {
    _session.addObserver(this);
}

UnattendedInstaller::~UnattendedInstaller() {
    _session.removeObserver(this);
}

// This process may end before the installer: in an agent's session, the installer itself ends it. The next
// one tells the result.
void UnattendedInstaller::onSessionControllerConnected(const std::string&, std::uint16_t, const std::string&,
                                                       const std::string&) {
    if (_isUnderWay || !_sessionStore.hasValue(startedKey)) return;
    _isUnderWay = true;
    const auto running = common::wts::FindProcessesByPath(_sessionStore.getValue(startedKey));
    if (running.empty() || !_installerEnd.follow(running.front())) onInstallerEnded();
}

void UnattendedInstaller::onSessionControllerUnattendedInstallRequest(const std::string& url,
                                                                      const std::string& arguments) {
    // The customer gets one question, and one installer. It may still wait for an administrator's consent.
    if (_isUnderWay) return;
    if (_isElevating()) return _session.sendUnattendedInstallStatus(UnattendedInstallState::Failed);
    _isUnderWay = true;
    _request = {url, text::toWide(arguments) +
                         common::CommandLineParams::switchesFor(
                             {&param::WtsStartingSessionId, &param::WtsStartingUsername}, _params)};
    const auto masked = [](const std::wstring& arguments) {
        return common::util::maskedCommand(L"installer " + arguments);
    };
    _logger.info("UnattendedInstallRequest message received with downloadUrl: '%s', additionalCmdArgs: '%s'",
                 common::maskUrl(url).c_str(), masked(text::toWide(arguments)).c_str());
    _logger.info("UnattendedInstallRequest saved args: '%s'", masked(_request->arguments).c_str());
    askCustomer();
}

// New windows get the question again. Without windows it is not open: the technician may have to sign in
// first.
void UnattendedInstaller::askCustomer() {
    if (!_request) return;
    if (!mayCustomerAllow()) {
        _request.reset();
        return onEnd("Only an administrator can allow it here");
    }
    const interprocess::ipcmessages::UnattendedPermissionRequest question{_rights.technician(),
                                                                          _question.ask()};
    if (_ipcController.sendSync(ApplicationType::AttendedUi, persistence::json_serialize(question)))
        _rights.set(consent::Obstacle::QuestionOpen, true);
}

// An agent is there for all users of the computer, so an administrator has to allow it. The user who has
// started this client has already had an administrator's consent where that was needed.
bool UnattendedInstaller::mayCustomerAllow() const {
    const bool isBeginner = !_params.getBool(param::SessionFromUA, false) &&
                            helper::HelperParams(_params).isStarter(_rights.customer());
    return isBeginner || isAdministratorThere();
}

void UnattendedInstaller::unattendedPermissionAnswer(
    const interprocess::ipcmessages::UnattendedPermissionResponse& answer) {
    const bool isAsked = _question.takes(answer);
    // This is a yes to an older question.
    if (_request && !isAsked) return;
    const auto request = std::exchange(_request, std::nullopt);
    if (request && !answer.decline) return install(*request);
    if (request) _isUnderWay = false;
    _logger.warning("UnattendedPermissionAnswer: %s",
                    answer.decline ? "declined" : "parameters are not saved!");
    _session.sendUnattendedInstallStatus(UnattendedInstallState::Failed);
}

void UnattendedInstaller::install(const Request& request) {
    _session.sendUnattendedInstallStatus(UnattendedInstallState::Started);
    _downloader->download(request.url, makeFolder(),
                          [this, arguments = L' ' + request.arguments, wasRefused = _rights.isRefused()](
                              bool isDownloaded, const std::filesystem::path& installer) {
                              if (!isDownloaded || installer.empty())
                                  return onEnd("Failed to download unattended installer");
                              if (_rights.isRefused() && !wasRefused)
                                  return onEnd("The customer has thought better of it");
                              startInstaller(installer, arguments);
                          });
}

void UnattendedInstaller::startInstaller(const std::filesystem::path& installer,
                                         const std::wstring& arguments) {
    _installer = std::make_shared<common::ScopedHandle>();
    _worker.run(
        [installer, arguments, process = _installer] {
            return common::util::startSignedProgram(installer, arguments, process.get());
        },
        [this, installer](const std::string& failure) {
            if (!failure.empty()) return onEnd("Failed to start unattended installer, " + failure);
            _logger.info("Unattended Installer started successfully. Called the following path: %s",
                         installer.c_str());
            _sessionStore.setValue(startedKey, installer.string());
            if (!_installerEnd.follow(GetProcessId(_installer->get()))) onInstallerEnded();
        });
}

// Only the end of the installer tells whether an administrator has agreed.
void UnattendedInstaller::onInstallerEnded() {
    // A former process has started it, so the exit code is unknown.
    if (!_installer) {
        const bool isThere = hasInstalled(_sessionStore.getValue(startedKey));
        return onEnd(isThere ? std::string() : "The unattended installer has brought no agent");
    }
    const int code = common::util::waitForProcessExitCodeWithTimeout(_installer->get(), 0);
    onEnd(code == 0 ? std::string() : "The unattended installer failed with code " + std::to_string(code));
}

void UnattendedInstaller::onEnd(const std::string& failure) {
    _isUnderWay = false;
    _installer.reset();
    _sessionStore.removeValue(startedKey);
    removeInstaller();
    if (failure.empty()) {
        _logger.info("Unattended access is installed");
    } else {
        _logger.error("%s", failure.c_str());
    }
    _session.sendUnattendedInstallStatus(failure.empty() ? UnattendedInstallState::Installed
                                                         : UnattendedInstallState::Failed);
}

} // namespace solvane::service

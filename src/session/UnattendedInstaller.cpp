#include "session/UnattendedInstaller.h"

#include <algorithm>
#include <utility>

#include "common/AllowedHosts.h"
#include "common/CommandLine.h"
#include "common/Folders.h"
#include "common/logging/Masking.h"
#include "common/params/CommandLineParams.h"
#include "common/params/Parameters.h"
#include "connection/Downloader.h"
#include "interprocess/IpcMessage.h"
#include "session/protocol/backend_generated.h"
#include "system/AgentPrograms.h"
#include "system/Cleanup.h"
#include "system/Commands.h"
#include "system/HelperParams.h"
#include "system/ProcessState.h"
#include "system/SessionProcesses.h"
#include "system/Sessions.h"
#include "system/SignedProgram.h"
#include "system/Users.h"
#include "text/Number.h"
#include "text/Quoting.h"
#include "text/Random.h"
#include "text/Text.h"
#include "wtsapi32.h"

namespace solvane::service {

using helper::ApplicationType;
using SolvaneProtocol::UnattendedInstallState;

namespace {

constexpr char orderKey[] = "AgentOrder";
constexpr char agentsKey[] = "AgentsBefore", installerKey[] = "AgentInstaller";

std::int64_t countAgents() {
    const auto agents = common::util::findAgents();
    return std::count_if(agents.begin(), agents.end(),
                         [](const auto& folder) { return !common::util::findAgentsService(folder).empty(); });
}

// Other users of the computer can't put anything into it. What was fetched before has served.
void removeInstaller() {
    std::error_code ignored;
    std::filesystem::remove_all(common::util::getModuleDirectory() / "agent", ignored);
}

std::filesystem::path installersFolder() {
    return common::util::getModuleDirectory() / "agent";
}

std::filesystem::path makeFolder() {
    removeInstaller();
    // One that still runs can't be removed.
    const auto folder = installersFolder() / common::util::generateRandomString(8);
    return common::util::createPrivateDirectory(folder) ? std::filesystem::path() : folder;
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
      _downloader(common::Downloader::create(scheduler.createTaskQueue("UnattendedDownloader"),
                                             std::make_unique<common::Logger>("Downloader"), platform)),
      _worker(scheduler.createTaskQueue("UnattendedInstaller")),
      _installerEnd(scheduler.mainLoop(), [this] { onInstallerEnded(); }) {
    _session.addObserver(this);
    // The system may still ask for an administrator's consent to it. An agent needs none, and has just been
    // replaced by what was ordered.
    if (!_params.getBool(param::SessionFromUA, false)) withdrawOrder();
}

UnattendedInstaller::~UnattendedInstaller() {
    _session.removeObserver(this);
}

// The process before this one has told the technician that it is on its way, and may have started it.
void UnattendedInstaller::onSessionControllerConnected(const std::string&, std::uint16_t, const std::string&,
                                                       const std::string&) {
    if (_isUnderWay || !_sessionStore.hasValue(orderKey)) return;
    _isUnderWay = true;
    auto id = text::toNumber<DWORD>(_sessionStore.getValue(installerKey)).value_or(common::wts::noProcess);
    // After a restart of the computer it may be another program's.
    if (common::wts::GetProcessImagePath(id).parent_path().parent_path() != installersFolder())
        id = common::wts::noProcess;
    _installer = std::make_shared<common::ScopedHandle>(
        OpenProcess(SYNCHRONIZE | PROCESS_QUERY_LIMITED_INFORMATION, FALSE, id));
    if (!_installerEnd.follow(id)) onInstallerEnded();
    heedRefusal();
}

void UnattendedInstaller::onSessionControllerUnattendedInstallRequest(const std::string& url,
                                                                      const std::string& arguments) {
    // One question is enough, and one installer: it may wait for an administrator's consent.
    if (_isUnderWay) return;
    if (_isElevating()) return _session.sendUnattendedInstallStatus(UnattendedInstallState::Failed);
    _isUnderWay = true;
    // Of what the servers say only this: whose the agent is to be is for the client to say.
    const auto settings =
        common::CommandLineParams(common::util::splitCommandLine(L"installer " + text::toWide(arguments)))
            .getValue(param::settings);
    Request request{_rights.technician(), url,
                    L" -settings " + text::quoted(text::toWide(settings)) +
                        common::CommandLineParams::switchesFor(
                            {&param::WtsStartingSessionId, &param::WtsStartingUsername}, _params)};
    _logger.info("UnattendedInstallRequest message received with downloadUrl: '%s', additionalCmdArgs: '%s'",
                 common::maskUrl(url).c_str(),
                 common::util::maskedCommand(L"installer " + request.arguments).c_str());
    _request = std::move(request);
    onSessionControllerMayAskCustomer();
}

// Until there are windows the technician may have to sign in. They say when the question is closed.
void UnattendedInstaller::onSessionControllerMayAskCustomer() {
    heedTechnician();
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

void UnattendedInstaller::unattendedPermissionAnswer(
    const interprocess::ipcmessages::UnattendedPermissionResponse& answer) {
    if (!_question.takes(answer)) return;
    const auto request = std::exchange(_request, std::nullopt);
    if (!request) {
        _logger.error("UnattendedPermissionAnswer: parameters are not saved!");
        return _session.sendUnattendedInstallStatus(UnattendedInstallState::Failed);
    }
    if (answer.decline) {
        _isUnderWay = false;
        _logger.warning("UnattendedPermissionAnswer: declined");
        return _session.sendUnattendedInstallStatus(UnattendedInstallState::Failed);
    }
    _session.sendUnattendedInstallStatus(UnattendedInstallState::Started);
    _arguments = std::make_shared<common::util::PrivateText>(text::toUtf8(request->arguments));
    _sessionStore.setValue(agentsKey, std::to_string(countAgents()));
    _sessionStore.setValue(orderKey, text::toUtf8(_arguments->name()));
    install(request->url);
}

// It is for all users of the computer. Who has started a client had an administrator's consent where that is
// needed; but with an agent, sessions begin with whoever sits there.
bool UnattendedInstaller::mayCustomerAllow() const {
    const bool isBeginner = !_params.getBool(param::SessionFromUA, false) &&
                            helper::HelperParams(_params).isStarter(_rights.customer());
    return isBeginner || isAdministratorThere();
}

void UnattendedInstaller::install(const std::string& url) {
    if (!common::isServiceAddress(url))
        return onEnd("The unattended installer does not come from the service's own servers");
    // Somebody else may have come since the question.
    if (!mayCustomerAllow()) return onEnd("Only an administrator can allow it here");
    _downloader->download(url, makeFolder(), [this](bool isDownloaded, const std::filesystem::path& path) {
        if (!isDownloaded || path.empty()) return onEnd("Failed to download unattended installer");
        if (common::util::PrivateText::read(_arguments->name()).empty())
            return onEnd("The customer has thought better of it");
        _worker.run([path, arguments = _arguments] { return startInstaller(path, *arguments); },
                    [this, path](const Installer& installer) {
                        if (!installer.failure.empty())
                            return onEnd("Failed to start unattended installer, " + installer.failure);
                        _logger.info(
                            "Unattended Installer started successfully. Called the following "
                            "path: %s",
                            path.c_str());
                        _installer = installer.process;
                        const auto id = GetProcessId(_installer->get());
                        _sessionStore.setValue(installerKey, std::to_string(id));
                        if (!_installerEnd.follow(id)) onInstallerEnded();
                    });
    });
}

UnattendedInstaller::Installer UnattendedInstaller::startInstaller(
    const std::filesystem::path& path, const common::util::PrivateText& arguments) {
    std::error_code error;
    const bool isFile = std::filesystem::is_regular_file(path, error);
    if (error) return {"error in file check with is_regular_file. Error message: " + error.message()};
    if (!isFile) return {"invalid file path, file name is missing."};
    Installer installer{{}, std::make_shared<common::ScopedHandle>()};
    installer.failure =
        common::util::startSignedProgram(path, L" -arguments " + arguments.name(), installer.process.get());
    return installer;
}

// Nobody else is asked about in their place.
void UnattendedInstaller::heedTechnician() {
    if (!_request || _request->technician == _rights.technician()) return;
    _request.reset();
    onEnd("Who has asked for it no longer helps");
}

// Whatever is allowed later, and to whomever. The installer looks there before it begins, and at its end.
void UnattendedInstaller::heedRefusal() {
    if (_isUnderWay && _rights.isRefused()) withdrawOrder();
}

void UnattendedInstaller::withdrawOrder() {
    common::util::PrivateText::withdraw(text::toWide(_sessionStore.getValue(orderKey)));
}

void UnattendedInstaller::onInstallerEnded() {
    const auto installer = std::exchange(_installer, {});
    // Nobody has heard how that of a former process ended. And one that was killed may have been done.
    const int code = installer && installer->isValid()
                         ? common::util::waitForProcessExitCodeWithTimeout(installer->get(), 0)
                         : -1;
    const auto before = text::toNumber<std::int64_t>(_sessionStore.getValue(agentsKey));
    onEnd(code == 0 || (before && countAgents() > *before)
              ? std::string()
              : "The unattended installer failed with code " + std::to_string(code));
}

void UnattendedInstaller::onEnd(const std::string& failure) {
    _isUnderWay = false;
    _arguments.reset();
    for (const auto* const key : {orderKey, installerKey}) _sessionStore.removeValue(key);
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

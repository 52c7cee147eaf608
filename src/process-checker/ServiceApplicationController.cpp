#include "process-checker/ServiceApplicationController.h"

#include <iterator>

#include "common/Constants.h"
#include "common/Folders.h"
#include "common/RegKey.h"
#include "common/ScopedHandle.h"
#include "common/params/Parameters.h"
#include "process-checker/ServicePlace.h"
#include "system/AppletFolder.h"
#include "system/Cleanup.h"
#include "system/Installation.h"
#include "system/ProcessState.h"
#include "system/ProgramStart.h"
#include "system/ServiceRegistration.h"
#include "system/Services.h"
#include "system/Users.h"
#include "text/Quoting.h"
#include "text/Text.h"

using common::serviceutils::ServiceHandle;

namespace solvane::processchecker {
namespace {

constexpr auto dependencies = L"Tcpip\0";
constexpr int mostTries = 15;
constexpr auto safeModeKey = L"SYSTEM\\CurrentControlSet\\Control\\SafeBoot\\Network";
constexpr auto recoverySystemKey = L"SYSTEM\\CurrentControlSet\\Control\\MiniNT";
constexpr auto description =
    L"Veyradesk: Allows the support agent to change users (login/logout), remotely manage the UAC prompt, "
    L"and "
    L"perform actions that require administrator privileges.";

bool isRunning(DWORD processId) {
    return common::util::isProcessRunning(processId) == common::util::ProcessState::Running;
}

// Whether Windows has started this process, and not a signed-in user.
bool isWithoutInteractiveLogon() {
    SID interactive{};
    DWORD size = sizeof(interactive);
    BOOL isMember = FALSE;
    return CreateWellKnownSid(WinInteractiveSid, nullptr, &interactive, &size) &&
           CheckTokenMembership(nullptr, &interactive, &isMember) && !isMember;
}

// The Windows that repairs a computer does not keep its services.
bool isRecoverySystem() {
    common::util::RegKey key;
    return RegOpenKeyExW(HKEY_LOCAL_MACHINE, recoverySystemKey, 0, KEY_READ, key.receive()) == ERROR_SUCCESS;
}

// Whether the service belongs to another client of this computer, which needs it after a crash or a restart.
bool isAnotherClients(const std::wstring& service) {
    const auto command = common::serviceutils::commandOf(service);
    if (command.empty() || common::util::isOwnCommand(command)) return false;
    const auto program = common::util::programOf(command);
    std::error_code unknown;
    return std::filesystem::exists(program, unknown);
}

} // namespace

ServiceApplicationController::ServiceApplicationController(common::IParams& params,
                                                           helper::ApplicationType type)
    : _params(params), _type(type), _serviceName(common::serviceutils::getServiceName(type, &params, false)) {
    const auto usual = _serviceName;
    for (int number = 2; type == helper::ApplicationType::Attended && isAnotherClients(_serviceName);
         ++number)
        _serviceName = usual + L'_' + std::to_wstring(number);
    _logger.info("params: '%s'", params.maskedDump().c_str());
    _logger.info("service starting (%s) =========================================", common::clientVersion);
    _logger.info("working path: '%s'", common::util::getCurrentDirectory().c_str());
    _logger.info("language: '%s'", params.getValue(param::Lang).c_str());
    _logger.info("application installation id: '%s'", params.getValue(param::InstallationId).c_str());
}

ProcessCheckerMode ServiceApplicationController::run(int& exitCode) {
    _starterPid = static_cast<DWORD>(_params.getInt(param::starterpid, 0));
    // An administrator who only consents to the service must run nothing else from the user's folder: the
    // user could have put any program there.
    const auto& own = common::Installation::own();
    const bool isHelper = common::util::isElevated() && !own.isProtected && !own.isSessionsOwn;
    if (isHelper || _params.getBool(param::regsvc, false)) {
        _logger.info("Register service");
        exitCode = RegisterService() ? 0 : 1;
        return ProcessCheckerMode::Exit;
    }
    if (_params.getBool(param::delsvc, false)) {
        _logger.info("remove service entries");
        common::serviceutils::stopAndDeleteService(_serviceName);
        return ProcessCheckerMode::Exit;
    }
    if (_params.getBool(param::Service, false)) {
        _params.setBool(param::Service, true);
        return ProcessCheckerMode::RunAsService;
    }
    if (isWithoutInteractiveLogon() && !isRecoverySystem()) {
        _logger.info("Process runs as LocalSystem.");
        _starterPid = 0;
        RegisterService();
        return ProcessCheckerMode::Exit;
    }
    return ProcessCheckerMode::RunInUserMode;
}

bool ServiceApplicationController::RegisterService() {
    if (common::util::isElevated()) {
        _logger.info("install service entry");
        return createAndStartService();
    }
    // The user has already answered the prompt.
    if (_params.getBool(param::HasAsked, false)) {
        _logger.error("RegisterService: the prompt gave no administrator's rights");
        return false;
    }
    const auto code = common::util::runProcessCheckerToRegisterItselfAsService(_params);
    if (code != 0) _logger.error("RegisterService: registration failed. %d", code);
    return code == 0;
}

bool ServiceApplicationController::createAndStartService() {
    _logger.debug("Create and start service");
    // A prompt can stay open for long. Meanwhile the session may have ended, or gone on in another process.
    if (_starterPid != 0 && !isRunning(_starterPid)) {
        _logger.error("The process that asked for the service has gone");
        return false;
    }
    // An agent's service is changed, and not made anew. A deleted service stays as long as any program has it
    // open, such as an administrator's console.
    const bool isAgents = helper::isAgent(_type);
    // The service runs as the system. In a folder that users can change, a user could put another program in
    // its place.
    if (const auto& own = common::Installation::own();
        isAgents != own.isAgent || (isAgents && !own.isProtected)) {
        _logger.error(isAgents ? "There is no agent here, or everybody can change it"
                               : "There is an agent here");
        return false;
    }
    if (isAgents) {
        // An earlier version may have given the service another name. A second service would be a second
        // agent in this folder.
        const auto own = common::util::findAgentsService(common::util::getModuleDirectory(),
                                                         _params.getValue(param::CompanyId));
        if (!own.empty()) _serviceName = own;
        common::serviceutils::stopAndOpen(_serviceName);
    }

    const auto here = common::util::getModuleDirectory();
    const auto folder = isAgents ? here : placeForService();
    if (createAndStartServiceIn(folder)) return true;
    if (folder == here || folder.empty()) return false;
    // The service would start with the computer, and the folder has the session's secrets.
    if (common::util::programOf(common::serviceutils::commandOf(_serviceName)).parent_path() == folder)
        common::serviceutils::deleteServiceEntry(_serviceName);
    common::util::removeFolder(folder);
    return false;
}

bool ServiceApplicationController::createAndStartServiceIn(const std::filesystem::path& folder) {
    const bool isAgents = helper::isAgent(_type);
    const ServiceHandle manager(OpenSCManagerW(nullptr, nullptr, SC_MANAGER_ALL_ACCESS));
    if (!manager) {
        _logger.error("OpenSCManager failed. %u", GetLastError());
        return false;
    }
    const auto program = folder / common::util::getModulePath().filename();
    std::error_code unknown;
    if (folder.empty() || !std::filesystem::exists(program, unknown)) {
        _logger.error("No such file or directory: %s", program.c_str());
        return false;
    }
    const auto name = text::toUtf8(_serviceName);
    _logger.info("Service name to register: %s", name.c_str());
    const auto path = binaryPath(program);

    bool succeeded = true;
    ServiceHandle service;
    // The service of a session that has just ended is there until its process ends.
    for (int tries = 0; tries < mostTries; ++tries) {
        service.reset(CreateServiceW(manager.get(), _serviceName.c_str(), _serviceName.c_str(),
                                     SERVICE_ALL_ACCESS, SERVICE_WIN32_OWN_PROCESS, SERVICE_AUTO_START,
                                     SERVICE_ERROR_NORMAL, path.c_str(), nullptr, nullptr, dependencies,
                                     nullptr, nullptr));
        if (service || GetLastError() != ERROR_SERVICE_MARKED_FOR_DELETE) break;
        Sleep(1000);
    }
    const bool isNew = service != nullptr;
    if (!isNew && GetLastError() == ERROR_SERVICE_EXISTS) {
        _logger.info("Service exists. %s", name.c_str());
        if (!isAgents &&
            (isAnotherClients(_serviceName) || common::serviceutils::isServiceRunning(_serviceName))) {
            _logger.error("The service holds another session");
            return false;
        }
        service = common::serviceutils::FindService(_serviceName);
        succeeded = ChangeServiceConfigW(service.get(), SERVICE_WIN32_OWN_PROCESS, SERVICE_AUTO_START,
                                         SERVICE_ERROR_NORMAL, path.c_str(), nullptr, nullptr, dependencies,
                                         nullptr, nullptr, _serviceName.c_str());
        if (!succeeded) _logger.error("ChangeServiceConfig failed. %u", GetLastError());
    } else if (!isNew) {
        _logger.error("CreateService failed. %u", GetLastError());
        return false;
    }
    if ((isNew || isAgents) && !common::serviceutils::setRecovery(service.get()))
        _logger.error("Change recovery modes failed. %u", GetLastError());
    if (!common::serviceutils::reserveControls(service.get())) {
        _logger.error("Reserving its controls failed. %u", GetLastError());
        return false;
    }
    std::wstring text = description;
    SERVICE_DESCRIPTIONW about{text.data()};
    ChangeServiceConfig2W(service.get(), SERVICE_CONFIG_DESCRIPTION, &about);
    addSafeModeEntry();
    return startService(service.get()) && succeeded;
}

bool ServiceApplicationController::startService(SC_HANDLE service) {
    auto id = std::to_wstring(_starterPid);
    LPCWSTR arguments[] = {L"-starterpid", id.c_str()};
    const DWORD count = _starterPid == 0 ? 0 : static_cast<DWORD>(std::size(arguments));
    if (count != 0) _logger.debug("service start %d: %s", 1, text::toUtf8(id).c_str());
    if (!StartServiceW(service, count, count == 0 ? nullptr : arguments)) {
        _logger.error("StartService failed. %u", GetLastError());
        return false;
    }
    _logger.info("Service started");
    return true;
}

// Lets the service run in Safe Mode with networking.
void ServiceApplicationController::addSafeModeEntry() {
    common::util::RegKey network, entry;
    auto status = RegCreateKeyExW(HKEY_LOCAL_MACHINE, safeModeKey, 0, nullptr, REG_OPTION_NON_VOLATILE,
                                  KEY_READ | KEY_WRITE, nullptr, network.receive(), nullptr);
    if (status != ERROR_SUCCESS) return _logger.error("Failed to open SafeBoot key. %u", status);
    DWORD disposition = 0;
    status = RegCreateKeyExW(network.get(), _serviceName.c_str(), 0, nullptr, REG_OPTION_NON_VOLATILE,
                             KEY_SET_VALUE, nullptr, entry.receive(), &disposition);
    if (status != ERROR_SUCCESS) {
        return _logger.error("Failed to create SafeBoot service key. %u", status);
    }
    if (disposition == REG_OPENED_EXISTING_KEY) return _logger.info("SafeBoot values already set.");
    status = common::util::writeText(entry.get(), L"", L"Service");
    if (status != ERROR_SUCCESS) _logger.error("Failed to set SafeBoot value. %u", status);
}

std::wstring ServiceApplicationController::binaryPath(const std::filesystem::path& program) const {
    return text::quoted(text::toWide(program.string())) + L" -Service -WorkFolder " +
           text::quoted(text::toWide(program.parent_path().string())) + L" -ApplicationType \"" +
           std::to_wstring(static_cast<int>(_type)) + L"\"";
}

} // namespace solvane::processchecker

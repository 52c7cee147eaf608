#include "system/Services.h"

#include <algorithm>

#include <boost/assert.hpp>

#include "common/AccessList.h"
#include "common/RegKey.h"
#include "common/logging/Logger.h"
#include "common/params/Parameters.h"
#include "system/Installation.h"
#include "system/ProgramStart.h"
#include "system/SessionProcesses.h"
#include "text/Text.h"

namespace common::serviceutils {
namespace {

constexpr DWORD pollInterval = 1000;

ServiceHandle openManager() {
    return ServiceHandle(OpenSCManagerW(nullptr, nullptr, SC_MANAGER_ALL_ACCESS));
}

// Asks once a second, and calls `onWaiting` with the state.
template <typename Waiting>
bool waitForStop(SC_HANDLE service, const char* name, int polls, ILogger& logger, Waiting onWaiting) {
    SERVICE_STATUS status{};
    for (int poll = 0; poll < polls; ++poll) {
        if (!QueryServiceStatus(service, &status))
            logger.error("Unable to query service (name=\"%s\", error=%u)", name, GetLastError());
        if (status.dwCurrentState == SERVICE_STOPPED) {
            logger.info("Service (name=\"%s\") stopped", name);
            return true;
        }
        onWaiting(status.dwCurrentState);
        Sleep(pollInterval);
    }
    return false;
}

// Calls `use` when there is a service of this name.
template <typename Use>
void readConfiguration(const std::wstring& name, Use use) {
    // Even the system account may only read the configuration of some services.
    const ServiceHandle manager(OpenSCManagerW(nullptr, nullptr, SC_MANAGER_CONNECT));
    const ServiceHandle service(manager ? OpenServiceW(manager.get(), name.c_str(), SERVICE_QUERY_CONFIG)
                                        : nullptr);
    DWORD size = 0;
    if (service) QueryServiceConfigW(service.get(), nullptr, 0, &size);
    std::string room(size, '\0');
    auto* const configuration = reinterpret_cast<QUERY_SERVICE_CONFIGW*>(room.data());
    if (size != 0 && QueryServiceConfigW(service.get(), configuration, size, &size)) use(*configuration);
}

bool deleteService(SC_HANDLE service, const char* name, ILogger& logger) {
    if (DeleteService(service)) {
        logger.info("Service (name=\"%s\") deleted", name);
        return true;
    }
    logger.error("Unable to delete service (name=\"%s\", error=\"%u\")", name, GetLastError());
    return false;
}

void deleteSafeModeEntry(const std::wstring& name, ILogger& logger) {
    util::RegKey key;
    const auto opened = RegCreateKeyExW(
        HKEY_LOCAL_MACHINE, L"SYSTEM\\CurrentControlSet\\Control\\SafeBoot\\Network", 0, nullptr,
        REG_OPTION_NON_VOLATILE, KEY_READ | KEY_WRITE, nullptr, key.receive(), nullptr);
    if (opened == ERROR_SUCCESS) {
        RegDeleteKeyW(key.get(), name.c_str());
    } else {
        logger.info("Unable to delete safe boot settings (%s)", text::toUtf8(name).c_str());
    }
}

// Ends the processes of the service in this folder. Its process checker may have crashed or hang.
void forceKillServiceProcesses(const std::filesystem::path& folder) {
    using helper::ApplicationType;
    Logger logger("forceKillServiceProcesses");
    logger.info("Force kill service");
    const std::wstring names[] = {
        helper::GetExecutableName(ApplicationType::ProcessChecker),
        helper::GetExecutableName(ApplicationType::Unattended),
        helper::GetExecutableName(ApplicationType::UnattendedUi),
        helper::GetExecutableName(ApplicationType::CustomerAttendedApp),
        helper::GetExecutableName(ApplicationType::CustomerAttendedAppUi),
        // The programs of earlier versions.
        L"OstrelRemoteSupportProcessChecker.exe",
        L"OstrelRemoteSupportUnattended.exe",
        L"OstrelRemoteSupportUnattendedUi.exe",
        helper::GetExecutableName(ApplicationType::LoggerProcess),
    };
    for (const auto& wideName : names) {
        const auto name = text::toUtf8(wideName);
        if (wts::KillProcessesByPath(folder / name))
            logger.debug("Running process found. Name: %s", name.c_str());
    }
    logger.error("Successfully stopped all processes");
}

} // namespace

std::wstring getServiceName(helper::ApplicationType type, const IParams* params, bool legacy) {
    using helper::ApplicationType;
    if (type == ApplicationType::Attended) return L"VDKRemoteSupport_attended";
    if (!helper::isAgent(type)) {
        Logger("common::serviceutils::getServiceName")
            .warning("This type of app does not have a service name.");
        return {};
    }
    BOOST_ASSERT_MSG(params, "params null");
    if (!params) return {};
    return (legacy ? L"QDMRemoteSupport_" : L"VDKRemoteSupport_") +
           text::toWide(params->getValue(param::CompanyId)) +
           (type == ApplicationType::CustomerAttendedApp ? L"_onetime" : L"");
}

std::wstring GetCurrentWindowsServiceName() {
    for (const auto& service : getServices())
        if (service.processId == GetCurrentProcessId()) return service.name;
    return {};
}

std::vector<Service> getServices() {
    Logger logger("common::serviceutils::getServices");
    const ServiceHandle manager(OpenSCManagerW(nullptr, nullptr, SC_MANAGER_ENUMERATE_SERVICE));
    if (!manager) {
        logger.error("Unable to open service control manager (error='%u')", GetLastError());
        return {};
    }
    std::vector<Service> services;
    const bool areKnown = forEachService(manager.get(), [&](const auto& service) {
        services.push_back({service.lpServiceName, service.ServiceStatusProcess.dwProcessId});
    });
    if (!areKnown) logger.error("EnumServicesStatusEx failed. (error='%u')", GetLastError());
    return services;
}

bool hasServiceOf(const std::filesystem::path& firstFolder, bool isAtWork) {
    const auto services = getServices();
    return std::any_of(services.begin(), services.end(), [&](const auto& service) {
        return (!isAtWork || service.processId != 0) &&
               firstFolderOf(util::programOf(commandOf(service.name)).parent_path()) == firstFolder;
    });
}

bool forEachService(SC_HANDLE manager,
                    const std::function<void(const ENUM_SERVICE_STATUS_PROCESSW& service)>& use) {
    std::vector<BYTE> buffer;
    DWORD needed = 0, count = 0;
    while (!EnumServicesStatusExW(manager, SC_ENUM_PROCESS_INFO, SERVICE_WIN32, SERVICE_STATE_ALL,
                                  buffer.data(), static_cast<DWORD>(buffer.size()), &needed, &count, nullptr,
                                  nullptr)) {
        // The list may have grown since its size was asked.
        if (GetLastError() != ERROR_MORE_DATA) return false;
        buffer.resize(buffer.size() + needed);
    }
    const auto* const services = reinterpret_cast<const ENUM_SERVICE_STATUS_PROCESSW*>(buffer.data());
    std::for_each(services, services + count, use);
    return true;
}

std::wstring commandOf(const std::wstring& name) {
    std::wstring command;
    readConfiguration(name, [&](const auto& service) { command = service.lpBinaryPathName; });
    return command;
}

DWORD startTypeOf(const std::wstring& name) {
    DWORD type = SERVICE_NO_CHANGE;
    readConfiguration(name, [&](const auto& service) { type = service.dwStartType; });
    return type;
}

ServiceHandle FindService(const std::wstring& name) {
    const auto manager = openManager();
    if (!manager) return nullptr;
    bool isThere = false;
    if (!forEachService(manager.get(),
                        [&](const auto& service) { isThere |= name == service.lpServiceName; })) {
        Logger("FindService").error("Unable to enumerate service (error=\"%u\")", GetLastError());
        return nullptr;
    }
    if (isThere) return ServiceHandle(OpenServiceW(manager.get(), name.c_str(), SERVICE_ALL_ACCESS));
    SetLastError(ERROR_SERVICE_DOES_NOT_EXIST);
    return nullptr;
}

bool isServiceRunning(const std::wstring& name) {
    const auto service = FindService(name);
    SERVICE_STATUS status{};
    return service && QueryServiceStatus(service.get(), &status) && status.dwCurrentState == SERVICE_RUNNING;
}

bool isToStay(const std::wstring& name) {
    const auto service = FindService(name);
    return service &&
           ChangeServiceConfigW(service.get(), SERVICE_NO_CHANGE, SERVICE_NO_CHANGE, SERVICE_NO_CHANGE,
                                nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
}

StartResult startService(const std::wstring& wideName) {
    Logger logger("common::serviceutils::startService");
    const auto name = text::toUtf8(wideName);
    const auto service = FindService(wideName);
    if (!service) {
        logger.error("Unable to find service to restart (name=\"%s\"). Error: %u", name.c_str(),
                     GetLastError());
        return StartResult::Failed;
    }
    if (!setRecovery(service.get())) logger.error("Change recovery modes failed. %d", GetLastError());
    // Earlier versions have let every user control their service.
    if (!reserveControls(service.get())) logger.error("Reserving its controls failed. %u", GetLastError());
    if (StartServiceW(service.get(), 0, nullptr)) {
        logger.info("Starting service %s...", name.c_str());
        return StartResult::Started;
    }
    const auto error = GetLastError();
    logger.error("Unable to restart service (name=\"%s\"). Error: %u", name.c_str(), error);
    return error == ERROR_SERVICE_DISABLED ? StartResult::Disabled : StartResult::Failed;
}

// Windows uses the last action for all further crashes.
bool setRecovery(SC_HANDLE service) {
    SC_ACTION actions[] = {{SC_ACTION_RESTART, 5000}, {SC_ACTION_RESTART, 5000}, {SC_ACTION_RESTART, 5000}};
    SERVICE_FAILURE_ACTIONSW recovery{INFINITE, nullptr, nullptr, static_cast<DWORD>(std::size(actions)),
                                      actions};
    return ChangeServiceConfig2W(service, SERVICE_CONFIG_FAILURE_ACTIONS, &recovery);
}

bool restartAfterErrors(const std::wstring& name) {
    const auto service = FindService(name);
    SERVICE_FAILURE_ACTIONS_FLAG flag{TRUE};
    return service && ChangeServiceConfig2W(service.get(), SERVICE_CONFIG_FAILURE_ACTIONS_FLAG, &flag);
}

bool StopService(const std::wstring& wideName, const std::filesystem::path& folder) {
    constexpr int polls = 120;
    Logger logger("StopService");
    logger.info("Stop Service, path: %s", folder.c_str());
    const auto name = text::toUtf8(wideName);
    const auto service = FindService(wideName);
    if (!service) {
        logger.error("Can not found service (name='%s')", name.c_str());
        return false;
    }
    SERVICE_STATUS status{};
    if (QueryServiceStatus(service.get(), &status) && status.dwCurrentState == SERVICE_STOPPED) {
        logger.info("Service has already stopped (name='%s')", name.c_str());
        forceKillServiceProcesses(folder);
        return true;
    }
    logger.info("Stopping service: (name='%s')", name.c_str());
    bool isStopped = false;
    if (ControlService(service.get(), SERVICE_CONTROL_STOP, &status)) {
        isStopped = waitForStop(service.get(), name.c_str(), polls, logger,
                                [&](DWORD state) { logger.info("Service current state: %ul", state); });
        if (isStopped) {
            logger.info("Service successfully stopped");
        } else {
            logger.error("Unable to stop service (name=\"%s\")", name.c_str());
        }
    } else {
        const auto error = GetLastError();
        logger.error("Unable to send control message to service, error=%u", error);
        logger.error(error == ERROR_SERVICE_NOT_ACTIVE
                         ? "Unable to stop service, service is not active. (name=\"%s\", error=%u)"
                         : "Unable to stop service (name=\"%s\", error=%u)",
                     name.c_str(), error);
    }
    forceKillServiceProcesses(folder);
    logger.debug("Service killed (name=\"%s\")", name.c_str());
    return isStopped;
}

bool restartService(const std::wstring& name, const std::filesystem::path& folder) {
    return StopService(name, folder) && startService(name) == StartResult::Started;
}

ServiceHandle stopAndOpen(const std::wstring& wideName) {
    constexpr int polls = 11;
    Logger logger("stopAndOpen");
    const auto name = text::toUtf8(wideName);
    const auto manager = openManager();
    ServiceHandle service(manager ? OpenServiceW(manager.get(), wideName.c_str(), SERVICE_ALL_ACCESS)
                                  : nullptr);
    if (!service) {
        logger.warning("Unable to open service (name=\"%s\", error=\"%d\")", name.c_str(), GetLastError());
        return service;
    }
    SERVICE_STATUS status{};
    bool isStopping = ControlService(service.get(), SERVICE_CONTROL_STOP, &status);
    // A service that is starting can't be stopped yet. Deleted now, it would run until the computer restarts,
    // and be missing then.
    for (int i = 0; !isStopping && GetLastError() == ERROR_SERVICE_CANNOT_ACCEPT_CTRL && i < polls; ++i) {
        Sleep(pollInterval);
        isStopping = ControlService(service.get(), SERVICE_CONTROL_STOP, &status);
    }
    if (isStopping) {
        waitForStop(service.get(), name.c_str(), polls, logger,
                    [&](DWORD) { logger.debug("Unable to stop service (name=\"%s\")", name.c_str()); });
    } else {
        logger.debug("Unable to stop service (name=\"%s\", error=\"%d\")", name.c_str(), GetLastError());
    }
    return service;
}

void stopAndDeleteService(const std::wstring& name) {
    Logger logger("stopAndDeleteService");
    logger.info("stop and remove service entry");
    const auto service = stopAndOpen(name);
    if (!service) return;
    deleteService(service.get(), text::toUtf8(name).c_str(), logger);
    deleteSafeModeEntry(name, logger);
}

bool deleteServiceEntry(const std::wstring& wideName) {
    Logger logger("common::serviceutils::deleteServiceEntry");
    const auto name = text::toUtf8(wideName);
    deleteSafeModeEntry(wideName, logger);
    const auto service = FindService(wideName);
    if (!service) {
        logger.error("Unable to find service to restart (name=\"%s\"). Error: %u", name.c_str(),
                     GetLastError());
        return false;
    }
    SERVICE_STATUS status{};
    if (QueryServiceStatus(service.get(), &status) && status.dwCurrentState != SERVICE_STOPPED)
        logger.info("Service is still running. %s", name.c_str());
    return deleteService(service.get(), name.c_str(), logger);
}

bool reserveControls(SC_HANDLE service) {
    constexpr struct {
        WELL_KNOWN_SID_TYPE who;
        DWORD access;
    } rights[] = {
        {WinLocalSystemSid, SERVICE_ALL_ACCESS},
        {WinBuiltinAdministratorsSid, SERVICE_ALL_ACCESS},
        {WinAuthenticatedUserSid, READ_CONTROL | SERVICE_QUERY_CONFIG | SERVICE_QUERY_STATUS},
    };
    SECURITY_DESCRIPTOR descriptor{};
    for (const auto& [who, access] : rights) {
        if (!allow(descriptor.Dacl, who, access)) return false;
    }
    return SetServiceObjectSecurity(service, DACL_SECURITY_INFORMATION, &descriptor);
}

bool ServiceMessageSender(const std::wstring& wideName, CustomControl control) {
    Logger logger("ServiceMessageSender");
    const auto manager = openManager();
    if (!manager) {
        logger.error("Unable to open service control manager (error='%u')", GetLastError());
        return false;
    }
    const ServiceHandle service(OpenServiceW(manager.get(), wideName.c_str(), SERVICE_USER_DEFINED_CONTROL));
    if (!service) {
        logger.error("Unable to open service (name=\"%s\", error=\"%u\")", text::toUtf8(wideName).c_str(),
                     GetLastError());
        return false;
    }
    SERVICE_STATUS status{};
    const auto code = static_cast<DWORD>(control);
    if (ControlService(service.get(), code, &status)) return true;
    logger.error("Sending service control message %u failed, with error code %u", code, GetLastError());
    return false;
}

} // namespace common::serviceutils

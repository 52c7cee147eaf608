#include "system/Cleanup.h"

#include <chrono>

#include "common/Folders.h"
#include "common/RegKey.h"
#include "common/ScopedHandle.h"
#include "common/logging/Logger.h"
#include "common/params/Parameters.h"
#include "system/AgentPrograms.h"
#include "system/AppletFolder.h"
#include "system/ApplicationLauncher.h"
#include "system/ConsoleUser.h"
#include "system/CredentialProviderInstaller.h"
#include "system/ProgramStart.h"
#include "system/RestartAfterReboot.h"
#include "system/Services.h"
#include "system/SessionProcesses.h"
#include "system/Sessions.h"
#include "system/Users.h"
#include "text/Quoting.h"
#include "text/Text.h"

namespace common::util {
namespace {

bool isFailure(LSTATUS status) {
    return status != ERROR_SUCCESS && status != ERROR_FILE_NOT_FOUND;
}

void removeRegistryEntries(const std::string& companyId, Logger& logger) {
    if (companyId.empty()) {
        logger.error("Parameter: %s is missing", "CompanyId");
    } else {
        RegKey key;
        const auto opened =
            RegOpenKeyExA(HKEY_LOCAL_MACHINE, agentsKey, 0,
                          DELETE | KEY_ENUMERATE_SUB_KEYS | KEY_QUERY_VALUE | KEY_WOW64_64KEY, key.receive());
        if (isFailure(opened)) logger.error("Failed to open registry key: %s, error: %d", agentsKey, opened);
        if (opened == ERROR_SUCCESS) {
            const auto deleted = RegDeleteTreeA(key.get(), companyId.c_str());
            if (isFailure(deleted)) {
                logger.error("Failed to delete registry tree: %s\\%s, error: %d", agentsKey,
                             companyId.c_str(), deleted);
            }
        }
    }
    // Stays while another company's agent has entries there.
    RegDeleteKeyExA(HKEY_LOCAL_MACHINE, agentsKey, KEY_WOW64_64KEY, 0);
}

// The interpreter takes away the outer quotes, and no others.
std::wstring commandFor(const std::wstring& order) {
    return text::quoted(text::toWide(systemProgram("cmd.exe").string())) + L" /c \"" + order + L'"';
}

// In one line, as a service has it. It tries for some time, since a program that runs can't be deleted, and
// as long as the service is this: there may be another agent by then. Windows gives it half a minute, and "sc
// qc" without a size tells nothing of a service whose command is as long as this.
//
// What users write to is moved beside the installation, where this client could not remove it: at the start
// of the computer nobody keeps it. Each try has another place for it, since they may have filled the one from
// before. What others keep of the rest stays without programs, and without the service. An "if" takes all
// that follows it, up to the end of its brackets.
std::wstring removalOf(const std::wstring& service) {
    const auto pathOf = [](const std::filesystem::path& path) {
        return text::quoted(text::toWide(path.string()));
    };
    const auto folder = getModuleDirectory();
    const auto all = pathOf(folder), users = pathOf(folder / "appdata"), name = text::quoted(service);
    // There lie its tokens. The folder has the company's name, too.
    const auto key = text::quoted(L"HKLM\\" + text::toWide(agentKey(folder.filename().string())));
    return commandFor(L"(for /l %x in (1,1,6) do @((sc qc " + name +
                      L" 8192 | find \"rd /s\" >nul || exit) & reg delete " + key + L" /f /reg:64 & move " +
                      users + L" " + pathOf(folder.string() + ".old-%x") + L" & (if not exist " + users +
                      L" (rd /s /q " + all + L")) & (if not exist " + all + L" (sc delete " + name +
                      L" & exit)) & ping 127.0.0.1 -n 5)) & if not exist " + pathOf(folder / "*.exe") +
                      L" sc delete " + name);
}

bool start(const std::wstring& command, bool isAmongServices = false) {
    PROCESS_INFORMATION information{};
    if (!(isAmongServices ? wts::CreateProcessInSession(wts::servicesSession, command, information)
                          : startProgram(programOf(command), {command, CREATE_NO_WINDOW}, information)))
        return false;
    const ScopedHandle process(information.hProcess), thread(information.hThread);
    return true;
}

// For the folder where a session's service had begun. Whoever owns it could lead the system elsewhere, and
// other users too, so it goes with nobody else's rights. False when they are away.
bool removeAsOwner(const std::filesystem::path& folder) {
    {
        const AsConsoleUser user;
        if (folder.parent_path() != appletBaseFolder()) return false;
    }
    const auto command = commandRemoving(folder);
    wts::StartedProcess started;
    return wts::RunProcessWithSimilarUser(wts::GetServedSession(), L"explorer.exe", programOf(command),
                                          command, started);
}

} // namespace

void removeCredentialProvider(IParams& params) {
    CredentialProviderInstaller(params, std::make_unique<Logger>("CredentialProvider"),
                                CredentialProviderInstaller::createMutex())
        .uninstall();
}

// A ping to the own computer waits for a second after each answer but the last.
std::wstring commandRemoving(const std::filesystem::path& folder) {
    const auto name = text::quoted(text::toWide(folder.string()));
    return commandFor(L"for /l %x in (1,1,10) do @(ping 127.0.0.1 -n 5 & rd /s /q " + name +
                      L" & if not exist " + name + L" exit)");
}

void endUpdate() {
    wts::KillProcessesInFolder(getModuleDirectory() / "downloads", std::chrono::seconds(5));
}

void endPrograms() {
    wts::KillProcessesInFolder(getModuleDirectory(), std::chrono::seconds(1));
}

void removeStarts() {
    unregisterRestartAfterReboot();
    for (const auto& service : serviceutils::getServices())
        if (isOwnCommand(serviceutils::commandOf(service.name)))
            serviceutils::deleteServiceEntry(service.name);
}

bool cleanUpApplicationFiles(IParams& params, bool isAgent) {
    Logger logger("common::util::cleanUpApplicationFiles");
    if (isAgent) removeCredentialProvider(params);
    if (params.getBool(param::NoDel, false)) {
        logger.info("NoDel is true, skipping cleanup");
        return true;
    }
    if (isAgent) endUpdate();
    // Of any other client nobody would come back for the rest.
    if (isElevated() && !removeUsersFiles() && isAgent) {
        logger.error("Somebody keeps what they have written there");
        return false;
    }
    // Its process checker may have crashed just now, and does it no more.
    removeStarts();
    // It goes on for some seconds. A user who signs out meanwhile would end it with his session. Only the
    // service itself can start it elsewhere, and not who cleans up after one.
    const auto command = commandRemoving(getModuleDirectory());
    if (!(params.getBool(param::Service, false) && start(command, true)) && !start(command)) {
        logger.error("The removal of the folder can't be started, error: %u", GetLastError());
        return false;
    }
    if (firstFolderOf() != getModuleDirectory() && !removeAsOwner(firstFolderOf()))
        logger.info("The first folder stays until its owner's next client");
    if (isAgent) removeRegistryEntries(params.getValue(param::CompanyId), logger);
    return true;
}

void removeNeedlessService(const std::wstring& service) {
    serviceutils::deleteServiceEntry(service);
    if (firstFolderOf() != getModuleDirectory()) start(commandRemoving(getModuleDirectory()), true);
}

bool removeUsersFiles() {
    // It is the current folder of windows that hang.
    helper::sendRequestKillApplication(helper::ApplicationType::AttendedUi);
    const auto folder = getModuleDirectory();
    return removeFolder(folder / "appdata", folder);
}

bool decideRemoval(IParams& params, const std::wstring& service) {
    // Once it is decided, only the folder is sure to go. An agent that stays after all installs it again.
    removeCredentialProvider(params);
    if (params.getBool(param::NoDel, false) || !serviceutils::turnInto(service, removalOf(service)))
        return false;
    removeStarts();
    return true;
}

std::wstring findAgentsService(const std::filesystem::path& folder, const std::string& company) {
    std::wstring found;
    const auto removal = L"rd /s /q " + text::quoted(text::toWide(folder.string()));
    for (const auto& [name, processId] : serviceutils::getServices()) {
        const auto command = serviceutils::commandOf(name);
        std::error_code missing;
        if ((found.empty() || processId != 0) && name.find(text::toWide(company)) != name.npos &&
            (std::filesystem::equivalent(programOf(command).parent_path(), folder, missing) ||
             command.find(removal) != command.npos) &&
            serviceutils::isToStay(name))
            found = name;
    }
    return found;
}

void startRemoval(const std::wstring& service) {
    // Whoever starts it waits for it, and it for the end of this program.
    if (!removeUsersFiles() || !start(commandFor(L"sc start " + text::quoted(service)))) {
        Logger("common::util::startRemoval")
            .error("It begins with the next start of the computer. Error: %u", GetLastError());
    }
}

void forgetAgent(const IParams& params) {
    Logger logger("common::util::forgetAgent");
    endUpdate();
    removeRegistryEntries(params.getValue(param::CompanyId), logger);
}

} // namespace common::util

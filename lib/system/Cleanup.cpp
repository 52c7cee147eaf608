#include "system/Cleanup.h"

#include <chrono>

#include "common/Folders.h"
#include "common/RegKey.h"
#include "common/ScopedHandle.h"
#include "common/logging/Logger.h"
#include "common/params/Parameters.h"
#include "system/AgentPrograms.h"
#include "system/AppletFolder.h"
#include "system/ConsoleUser.h"
#include "system/CredentialProviderInstaller.h"
#include "system/Installation.h"
#include "system/ProgramStart.h"
#include "system/RestartAfterReboot.h"
#include "system/Services.h"
#include "system/SessionProcesses.h"
#include "system/Sessions.h"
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
    // This fails while another company's agent has entries there.
    RegDeleteKeyExA(HKEY_LOCAL_MACHINE, agentsKey, KEY_WOW64_64KEY, 0);
}

// Removes a session's first folder with its user's rights: by a link, the user could lead a service to other
// folders. Returns false when the user is away.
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

// A ping waits for a second after each answer but the last. The interpreter removes the outer quotes only.
std::wstring commandRemoving(const std::filesystem::path& folder) {
    const auto name = text::quoted(text::toWide(folder.string()));
    return text::quoted(text::toWide(systemProgram("cmd.exe").string())) +
           L" /c \"for /l %x in (1,1,10) do @(ping 127.0.0.1 -n 5 & rd /s /q " + name + L" & if not exist " +
           name + L" exit)\"";
}

void removeStarts() {
    unregisterRestartAfterReboot();
    for (const auto& service : serviceutils::getServices())
        if (isOwnCommand(serviceutils::commandOf(service.name)))
            serviceutils::deleteServiceEntry(service.name);
}

void cleanUpApplicationFiles(IParams& params, bool isAgent) {
    Logger logger("common::util::cleanUpApplicationFiles");
    if (params.getBool(param::NoDel, false)) return logger.info("NoDel is true, skipping cleanup");
    if (params.getBool(param::Service, false)) {
        const auto& own = Installation::own();
        if (own.first != own.folder && !removeAsOwner(own.first))
            logger.info("The first folder stays until its owner's next client");
        return;
    }
    // The process checker does this as well, but may have crashed.
    removeStarts();
    const auto command = commandRemoving(getModuleDirectory());
    PROCESS_INFORMATION information{};
    if (!startProgram(programOf(command), {command, CREATE_NO_WINDOW}, information))
        return logger.error("The removal of the folder can't be started, error: %u", GetLastError());
    const ScopedHandle process(information.hProcess), thread(information.hThread);
    if (isAgent) removeRegistryEntries(params.getValue(param::CompanyId), logger);
}

void removeInstallation(IParams& params, bool isAgent) {
    const auto folder = getModuleDirectory();
    constexpr std::chrono::seconds limit(5);
    // The customer may have allowed the installation of an agent in this session. It gets the time to finish.
    if (!isAgent) wts::KillProcessesInFolder(folder / "agent", limit, std::chrono::minutes(5));
    wts::KillProcessesInFolder(folder, limit);
    Logger logger("common::util::removeInstallation");
    if (isAgent) removeRegistryEntries(params.getValue(param::CompanyId), logger);
    // Until then, Windows starts the service again when this process is killed.
    removeStarts();
    if (isAgent) CredentialProviderInstaller().uninstall();
    if (params.getBool(param::NoDel, false)) {
        // The agent may be installed again with these files.
        std::error_code missing;
        std::filesystem::remove(removalMark(folder), missing);
        return logger.info("NoDel is true, skipping cleanup");
    }
    if (!removeFolder(folder)) logger.error("The folder can't be removed");
}

std::wstring findAgentsService(const std::filesystem::path& folder, const std::string& company) {
    std::wstring found;
    for (const auto& [name, processId] : serviceutils::getServices()) {
        const auto command = serviceutils::commandOf(name);
        std::error_code missing;
        if ((found.empty() || processId != 0) && name.find(text::toWide(company)) != name.npos &&
            std::filesystem::equivalent(programOf(command).parent_path(), folder, missing) &&
            serviceutils::isToStay(name))
            found = name;
    }
    return found;
}

} // namespace common::util

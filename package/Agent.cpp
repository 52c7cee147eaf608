#include "Agent.h"

#include <chrono>
#include <functional>
#include <stdexcept>

#include "Programs.h"
#include "Settings.h"
#include "common/AllowedHosts.h"
#include "common/Files.h"
#include "common/ParseJson.h"
#include "common/ScopedHandle.h"
#include "common/logging/Logger.h"
#include "common/params/CommandLineParams.h"
#include "common/params/MainFile.h"
#include "common/params/MemoryParams.h"
#include "common/params/Parameters.h"
#include "common/params/RegistryParams.h"
#include "system/AgentPrograms.h"
#include "system/AppletFolder.h"
#include "system/Cleanup.h"
#include "system/CredentialProviderInstaller.h"
#include "system/FileLock.h"
#include "system/ProcessState.h"
#include "system/ProgramStart.h"
#include "system/Services.h"
#include "system/SessionProcesses.h"
#include "text/IgnoreCase.h"
#include "text/Quoting.h"
#include "text/Text.h"
#include "windows.h"

namespace package {

namespace fs = std::filesystem;

namespace {

using common::serviceutils::StartResult;

// False if it takes longer.
bool waitUntil(const std::function<bool()>& isSo, std::chrono::seconds longest) {
    const auto end = std::chrono::steady_clock::now() + longest;
    while (!isSo()) {
        if (std::chrono::steady_clock::now() > end) return false;
        Sleep(200);
    }
    return true;
}

// The Windows services of sessions and of the customer's application have names of the same form as a
// company's agent.
bool isTaken(const std::string& company) {
    const auto name = common::toLowerAscii(company);
    return name == "attended" || name.rfind("attended_", 0) == 0 || name.find("_onetime") != name.npos;
}

// Reads only what the installation itself needs.
common::MemoryParams read(const std::string& settings) {
    rapidjson::Document document;
    if (!persistence::parseJson(settings, document) || !document.IsObject())
        throw std::runtime_error("These are no settings");
    common::MemoryParams params;
    for (const auto* const key : {param::CompanyId.name, param::Offline.name, param::WebsiteUrl.name}) {
        const auto it = document.FindMember(key);
        if (it == document.MemberEnd()) continue;
        const auto& value = it->value;
        if (value.IsString()) params.setValue(key, {value.GetString(), value.GetStringLength()});
        if (value.IsInt()) params.setValue(key, std::to_string(value.GetInt()));
    }
    return params;
}

// The company's number is the name of a Windows service, a key of the registry and a folder.
std::string companyIn(const common::IParams& settings) {
    constexpr std::size_t longest = 100;
    auto company = settings.getValue(param::CompanyId);
    if (company.empty() || company.size() > longest || isTaken(company))
        throw std::runtime_error("The settings name no company");
    return company;
}

// An agent with a wrong address could never be sent a better one.
void checkServers(const common::IParams& settings) {
    if (settings.getBool(param::Offline, false)) return;
    const auto address = settings.getValue(param::WebsiteUrl);
    if (!common::isAgentAddress(address) || !isAnswered(address))
        throw std::runtime_error("The settings lead to none of the service's own servers");
}

// Two installers at work on one agent would remove each other's files. The lock is released when this process
// ends.
void takeTurn(const fs::path& folder) {
    const auto file = text::toWide(common::util::packageLock(folder).string());
    fs::create_directories(folder.parent_path());
    if (!waitUntil([&] { return common::FileLock::acquire(file); }, std::chrono::minutes(5)))
        throw std::runtime_error("Another package does not come to its end");
}

// The Windows service of the agent in this folder. Empty if there is none, or if the agent is being removed.
std::wstring serviceIn(const fs::path& folder) {
    return fs::exists(common::util::removalMark(folder)) ? std::wstring()
                                                         : common::util::findAgentsService(folder);
}

// Whether an administrator has stopped the Windows service. After any other end, Windows starts it again.
bool isStopped(const std::wstring& serviceName) {
    const auto service = common::serviceutils::FindService(serviceName);
    SERVICE_STATUS status{};
    return service && QueryServiceStatus(service.get(), &status) &&
           status.dwCurrentState == SERVICE_STOPPED &&
           (status.dwWin32ExitCode == NO_ERROR ||
            common::serviceutils::startTypeOf(serviceName) == SERVICE_DISABLED);
}

// Returns the exit code.
int run(const fs::path& program, const std::wstring& switches) {
    constexpr DWORD patience = 60'000;
    common::util::ProgramStart start{text::quoted(text::toWide(program.string())) + switches};
    start.folder = text::toWide(program.parent_path().string());
    PROCESS_INFORMATION information{};
    if (!common::util::startProgram(program, start, information)) {
        throw std::runtime_error(program.filename().string() + " can't be started, error " +
                                 std::to_string(GetLastError()));
    }
    const common::ScopedHandle process(information.hProcess), thread(information.hThread);
    return common::util::waitForProcessExitCodeWithTimeout(process.get(), patience);
}

// Has the agent make itself a Windows service. "UserMode" prevents that it goes on as a user's program if
// this fails: it would be out of reach when the user signs out.
void registerAgent(const fs::path& folder, const common::IParams& starter) {
    const int code = run(
        folder / "VeyradeskUnattended.exe",
        L" -regsvc -UserMode" + common::CommandLineParams::switchesFor(
                                    {&param::WtsStartingSessionId, &param::WtsStartingUsername}, starter));
    if (code != 0) throw std::runtime_error("The agent is no service, code " + std::to_string(code));
}

// If an update fails, the new process checker brings back the former programs, so it has to start on this
// computer. With "-Service", but not started by Windows, it ends at once. ERROR_ALREADY_EXISTS: another
// installer is trying it.
void checkStart(const fs::path& programs) {
    const auto folder = programs.parent_path() / "start";
    fs::create_directory(folder);
    const int code =
        run(programs / "VeyradeskProcessChecker.exe",
            L" -Service -ApplicationType 4 -WorkFolder " + text::quoted(text::toWide(folder.string())));
    if (code != 0 && code != ERROR_ALREADY_EXISTS)
        throw std::runtime_error("This package's programs do not start here, code " + std::to_string(code));
}

// Removes what is left of an agent. This includes its device token: the servers would take the next agent for
// the former one, and have it removed.
void clear(const std::string& company, const fs::path& folder) {
    common::wts::KillProcessesInFolder(folder, std::chrono::seconds(5));
    const auto service = common::util::findAgentsService(folder);
    if (!service.empty()) common::serviceutils::stopAndDeleteService(service);
    common::util::removeFolder(folder);
    common::CredentialProviderInstaller().uninstall();
    common::RegistryParams(common::util::agentKey(company),
                           std::make_unique<common::Logger>("RegistryParams"),
                           common::IParams::AccessLevel::ReadWrite)
        .removeValue(param::DeviceToken);
}

// The former agent goes on running, also if this fails.
void replacePrograms(const fs::path& folder, const std::string& settings) {
    common::util::undoUpdate(folder);
    try {
        const auto fresh = common::util::updateFolder(folder) / "new";
        fs::create_directories(fresh);
        unpackPrograms(fresh);
        checkStart(fresh);
        if (!settings.empty() && !common::replaceFile(common::util::settingsFile(folder), settings))
            throw std::runtime_error("The settings can't be written");
        if (!common::util::replaceFiles(fresh, folder))
            throw std::runtime_error("What is there can't be replaced");
    } catch (const std::exception&) {
        common::util::undoUpdate(folder);
        throw;
    }
}

void stop(const std::wstring& serviceName, const fs::path& folder) {
    const auto mark = common::util::restartMark(folder);
    common::appendToFile(mark, {});
    common::serviceutils::StopService(serviceName, folder);
    // A service that hangs does not take it.
    std::error_code taken;
    fs::remove(mark, taken);
    // Former programs may hang.
    common::wts::KillProcessesInFolder(common::util::updateFolder(folder), std::chrono::seconds(5));
}

// Tries several times, since Windows does not start a service again that ends while it starts.
void start(const std::wstring& serviceName, const fs::path& folder) {
    constexpr int tries = 20;
    for (int i = 0; i < tries && serviceIn(folder) == serviceName; ++i) {
        if (common::serviceutils::startService(serviceName) == StartResult::Started ||
            common::serviceutils::isServiceRunning(serviceName))
            return;
        Sleep(500);
    }
}

// Waits until the process checker has had an answer from the new agent, which may crash or hang on this
// computer.
void waitForAnswer(const std::wstring& serviceName, const fs::path& folder) {
    const auto trial = common::util::trialMark(folder);
    waitUntil([&] { return !fs::exists(trial) || isStopped(serviceName); }, std::chrono::seconds(90));
    if (serviceIn(folder).empty()) throw std::runtime_error("It was removed meanwhile: " + folder.string());
    if (fs::exists(trial))
        throw std::runtime_error("This package's agent does not work here: " + folder.string());
}

// Brings back the former agent, and starts it unless an administrator has stopped it.
void bringBack(const std::wstring& serviceName, const fs::path& folder) {
    if (serviceIn(folder) != serviceName) return;
    const bool isMeant = isStopped(serviceName);
    // First the end of the new agent, which still writes to the settings.
    stop(serviceName, folder);
    if (common::util::undoUpdate(folder))
        common::Logger("Update").error("The new programs have given way to the former ones");
    if (!isMeant) start(serviceName, folder);
}

// Brings back the former agent if the new one does not answer.
void tryOut(const std::wstring& serviceName, const fs::path& folder, const std::function<void()>& begin) {
    try {
        begin();
        waitForAnswer(serviceName, folder);
    } catch (const std::exception&) {
        bringBack(serviceName, folder);
        throw;
    }
}

void restart(const std::wstring& serviceName, const fs::path& folder) {
    stop(serviceName, folder);
    start(serviceName, folder);
}

void addAgent(const std::string& company, const fs::path& folder, const std::string& settings,
              const common::IParams& starter) {
    clear(company, folder);
    try {
        // waitForAnswer needs it.
        fs::create_directories(common::util::updateFolder(folder));
        unpackPrograms(folder);
        if (!common::replaceFile(folder / common::agentFile, settings) ||
            !common::replaceFile(common::util::trialMark(folder), {}))
            throw std::runtime_error("The settings can't be written");
        common::util::outrankRegistry(
            *common::openMainFile(folder / common::agentFile, common::IParams::AccessLevel::ReadOnly));
        registerAgent(folder, starter);
        waitForAnswer(serviceIn(folder), folder);
    } catch (const std::exception&) {
        clear(company, folder);
        throw;
    }
}

} // namespace

void install(const std::string& settingsUrl, const common::IParams& starter) {
    const auto settings = fetchSettings(settingsUrl);
    const auto params = read(settings);
    const auto company = companyIn(params);
    checkServers(params);
    const auto folder = common::util::agentsFolder() / company;
    takeTurn(folder);
    common::Logger("Installation")
        .info("Installing the agent of company %s in %s", company.c_str(), folder.c_str());
    // An agent that is being removed still has to tell the servers.
    waitUntil(
        [&] {
            return !fs::exists(common::util::removalMark(folder)) ||
                   !common::serviceutils::hasServiceOf(folder, true);
        },
        std::chrono::seconds(30));
    const auto service = serviceIn(folder);
    try {
        if (!service.empty()) replacePrograms(folder, settings);
    } catch (const std::exception&) {
        if (!serviceIn(folder).empty()) throw;
    }
    // The agent may have been removed meanwhile.
    if (serviceIn(folder).empty()) return addAgent(company, folder, settings, starter);
    tryOut(service, folder,
           [&] { isStopped(service) ? registerAgent(folder, starter) : restart(service, folder); });
}

void update(const std::wstring& serviceName, const fs::path& folder) {
    const auto name = text::toUtf8(serviceName);
    // The Windows service of a session has no such file.
    if (!fs::exists(folder / common::agentFile))
        throw std::runtime_error("This is no agent's service: " + name);
    takeTurn(folder);
    common::Logger("Update").info("Updating %s in %s", name.c_str(), folder.c_str());
    if (serviceIn(folder) != serviceName)
        throw std::runtime_error("No service of this name runs there: " + name);
    if (isStopped(serviceName)) throw std::runtime_error("An administrator has stopped it: " + name);
    replacePrograms(folder, {});
    tryOut(serviceName, folder, [&] { restart(serviceName, folder); });
}

} // namespace package

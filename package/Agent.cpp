#include "Agent.h"

#include <chrono>
#include <functional>
#include <stdexcept>

#include "Programs.h"
#include "Settings.h"
#include "common/AllowedHosts.h"
#include "common/AtomicFile.h"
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

// False when it takes longer.
bool waitUntil(const std::function<bool()>& isSo, std::chrono::seconds longest) {
    const auto end = std::chrono::steady_clock::now() + longest;
    while (!isSo()) {
        if (std::chrono::steady_clock::now() > end) return false;
        Sleep(200);
    }
    return true;
}

// Those services are named as if they were companies' own: the sessions', and that of an agent for customers
// alone.
bool isTaken(const std::string& company) {
    const auto name = common::toLowerAscii(company);
    return name == "attended" || name.rfind("attended_", 0) == 0 || name.find("_onetime") != name.npos;
}

// Whose agent it is, whether for customers alone, and where it finds its servers.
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

// Names a service, a key of the registry and a folder.
std::string companyIn(const common::IParams& settings) {
    constexpr std::size_t longest = 100;
    auto company = settings.getValue(param::CompanyId);
    if (company.empty() || company.size() > longest || isTaken(company))
        throw std::runtime_error("The settings name no company");
    return company;
}

// An agent that never gets to its servers hears of no better settings either.
void checkServers(const common::IParams& settings) {
    if (settings.getBool(param::Offline, false)) return;
    const auto address = settings.getValue(param::WebsiteUrl);
    if (!common::isAgentAddress(address) || !isAnswered(address))
        throw std::runtime_error("The settings lead to none of the service's own servers");
}

// Two packages that work on one agent would take each other's files away. It lasts as long as this process.
void takeTurn(const fs::path& folder) {
    const auto file = text::toWide(common::util::packageLock(folder).string());
    fs::create_directories(folder.parent_path());
    if (!waitUntil([&] { return common::FileLock::acquire(file); }, std::chrono::minutes(5)))
        throw std::runtime_error("Another package does not come to its end");
}

// Of the agent in this folder. Empty when there is none, or it is being removed.
std::wstring serviceIn(const fs::path& folder) {
    return fs::exists(common::util::removalMark(folder)) ? std::wstring()
                                                         : common::util::findAgentsService(folder);
}

// By an administrator, who means it: Windows starts it again after every other end, and with the computer,
// unless they have changed that.
bool isStopped(const std::wstring& serviceName) {
    const auto service = common::serviceutils::FindService(serviceName);
    SERVICE_STATUS status{};
    return service && QueryServiceStatus(service.get(), &status) &&
           status.dwCurrentState == SERVICE_STOPPED &&
           (status.dwWin32ExitCode == NO_ERROR ||
            common::serviceutils::startTypeOf(serviceName) == SERVICE_DISABLED);
}

// Its exit code.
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

// The agent makes itself a service. Where that fails it would go on as a program of this user, within reach
// only while that one is signed in: "UserMode" says that this is no way out.
void registerAgent(const fs::path& folder, const common::IParams& starter) {
    const int code = run(
        folder / "VeyradeskUnattended.exe",
        L" -regsvc -UserMode" + common::CommandLineParams::switchesFor(
                                    {&param::WtsStartingSessionId, &param::WtsStartingUsername}, starter));
    if (code != 0) throw std::runtime_error("The agent is no service, code " + std::to_string(code));
}

// An update that is cut short is taken back by its own process checker, so that one has to work here. As a
// service that Windows has not started it ends at once. Another company's package may be trying it, too.
void checkStart(const fs::path& programs) {
    const auto folder = programs.parent_path() / "start";
    fs::create_directory(folder);
    const int code =
        run(programs / "VeyradeskProcessChecker.exe",
            L" -Service -ApplicationType 4 -WorkFolder " + text::quoted(text::toWide(folder.string())));
    if (code != 0 && code != ERROR_ALREADY_EXISTS)
        throw std::runtime_error("This package's programs do not start here, code " + std::to_string(code));
}

// Of an agent that is not to stay, whoever was at it. What it has left is known to the servers, which would
// have the next one remove itself, too.
void clear(const std::string& company, const fs::path& folder) {
    common::wts::KillProcessesInFolder(folder, std::chrono::seconds(5));
    const auto service = common::util::findAgentsService(folder);
    if (!service.empty()) common::serviceutils::stopAndDeleteService(service);
    common::util::removeFolder(folder);
    common::MemoryParams none;
    common::util::removeCredentialProvider(none);
    common::RegistryParams(common::util::agentKey(company),
                           std::make_unique<common::Logger>("RegistryParams"),
                           common::IParams::AccessLevel::ReadWrite)
        .removeValue(param::DeviceToken);
}

// The agent that is there works on meanwhile, and so it does when this fails.
void replacePrograms(const fs::path& folder, const std::string& settings) {
    common::util::undoUpdate(folder);
    try {
        const auto fresh = common::util::updateFolder(folder) / "new";
        fs::create_directories(fresh);
        unpackPrograms(fresh);
        checkStart(fresh);
        if (!settings.empty() &&
            !common::replaceFile(text::toWide(common::util::settingsFile(folder).string()), settings))
            throw std::runtime_error("The settings can't be written");
        if (!common::util::replaceFiles(fresh, folder))
            throw std::runtime_error("What is there can't be replaced");
    } catch (const std::exception&) {
        common::util::undoUpdate(folder);
        throw;
    }
}

// Windows starts it again after some seconds, if this process doesn't.
void stop(const std::wstring& serviceName, const fs::path& folder) {
    using common::serviceutils::CustomControl;
    common::serviceutils::StopService(serviceName, folder,
                                      static_cast<DWORD>(CustomControl::RestartYourself));
    // What hangs there has made way for its successor.
    common::wts::KillProcessesInFolder(common::util::updateFolder(folder), std::chrono::seconds(5));
}

// Windows gives up on one that ends on its way up.
void start(const std::wstring& serviceName, const fs::path& folder) {
    constexpr int tries = 20;
    for (int i = 0; i < tries && serviceIn(folder) == serviceName; ++i) {
        if (common::serviceutils::startService(serviceName) == StartResult::Started ||
            common::serviceutils::isServiceRunning(serviceName))
            return;
        Sleep(500);
    }
}

// What is as its signer has made it may hang or end on this computer all the same. So its process checker has
// to have had an answer from it.
void waitForAnswer(const std::wstring& serviceName, const fs::path& folder) {
    const auto trial = common::util::trialMark(folder);
    waitUntil([&] { return !fs::exists(trial) || isStopped(serviceName); }, std::chrono::seconds(90));
    if (serviceIn(folder).empty()) throw std::runtime_error("It was removed meanwhile: " + folder.string());
    if (fs::exists(trial))
        throw std::runtime_error("This package's agent does not work here: " + folder.string());
}

// The former agent goes on, unless an administrator has stopped it.
void bringBack(const std::wstring& serviceName, const fs::path& folder) {
    if (serviceIn(folder) != serviceName) return;
    const bool isMeant = isStopped(serviceName);
    // What it writes down at its end is no setting of the former one.
    stop(serviceName, folder);
    if (common::util::undoUpdate(folder))
        common::Logger("Update").error("The new programs have given way to the former ones");
    if (!isMeant) start(serviceName, folder);
}

// The new programs stay once their agent has given an answer.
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
        // An answer is waited for, as after an update.
        fs::create_directories(common::util::updateFolder(folder));
        unpackPrograms(folder);
        if (!common::replaceFile(text::toWide((folder / common::agentFile).string()), settings) ||
            !common::replaceFile(text::toWide(common::util::trialMark(folder).string()), {}))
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
    // One that is being removed takes leave of the servers.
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
    // Or it has just been removed.
    if (serviceIn(folder).empty()) return addAgent(company, folder, settings, starter);
    tryOut(service, folder,
           [&] { isStopped(service) ? registerAgent(folder, starter) : restart(service, folder); });
}

void update(const std::wstring& serviceName, const fs::path& folder) {
    const auto name = text::toUtf8(serviceName);
    // That of a support session has no agent's file beside it.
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

#include "Agent.h"

#include <algorithm>
#include <chrono>
#include <functional>
#include <stdexcept>

#include "Programs.h"
#include "Settings.h"
#include "common/AllowedHosts.h"
#include "common/AtomicFile.h"
#include "common/CommandLine.h"
#include "common/Folders.h"
#include "common/OwnFile.h"
#include "common/ParseJson.h"
#include "common/ScopedHandle.h"
#include "common/logging/Logger.h"
#include "common/params/CommandLineParams.h"
#include "common/params/MainFile.h"
#include "common/params/MandatoryParams.h"
#include "common/params/MemoryParams.h"
#include "common/params/Parameters.h"
#include "common/params/RegistryParams.h"
#include "system/AgentPrograms.h"
#include "system/AppletFolder.h"
#include "system/Cleanup.h"
#include "system/ClientProcess.h"
#include "system/FileLock.h"
#include "system/FileVersion.h"
#include "system/PrivateText.h"
#include "system/ProcessState.h"
#include "system/ProgramStart.h"
#include "system/Services.h"
#include "system/SessionProcesses.h"
#include "system/SignCertificate.h"
#include "text/IgnoreCase.h"
#include "text/Quoting.h"
#include "text/Text.h"
#include "windows.h"

namespace package {

namespace fs = std::filesystem;

namespace {

constexpr auto mainProgram = "VeyradeskUnattended.exe";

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
    auto company = settings.getValue(param::CompanyId);
    if (company.empty() || isTaken(company)) throw std::runtime_error("The settings name no company");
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

fs::path programOf(const std::wstring& serviceName) {
    return common::util::programOf(common::serviceutils::commandOf(serviceName));
}

// An agent that is being removed has a service, too.
bool isInstalled(const std::wstring& serviceName, const fs::path& folder) {
    std::error_code error;
    return common::serviceutils::isToStay(serviceName) && !fs::exists(common::util::removalMark(folder)) &&
           fs::equivalent(programOf(serviceName).parent_path(), folder, error);
}

// Without a state when there is none.
SERVICE_STATUS statusOf(const std::wstring& serviceName) {
    const auto service = common::serviceutils::FindService(serviceName);
    SERVICE_STATUS status{};
    if (service) QueryServiceStatus(service.get(), &status);
    return status;
}

// By an administrator, who means it: Windows starts it again after every other end, and with the computer,
// unless they have changed that.
bool isStopped(const std::wstring& serviceName) {
    const auto status = statusOf(serviceName);
    return status.dwCurrentState == SERVICE_STOPPED &&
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
int registerAgent(const fs::path& folder, const common::IParams& starter) {
    return run(
        folder / mainProgram,
        L" -regsvc -UserMode" + common::CommandLineParams::switchesFor(
                                    {&param::WtsStartingSessionId, &param::WtsStartingUsername}, starter));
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

// It may have updated itself since this package was made.
bool hasNewerPrograms(const fs::path& folder) {
    return isOlderVersion(getFileVersion(text::toWide(common::util::getModulePath().string())),
                          common::util::agentVersion(folder));
}

common::RegistryParams registryOf(const std::string& company) {
    return {common::util::agentKey(company), std::make_unique<common::Logger>("RegistryParams"),
            common::IParams::AccessLevel::ReadWrite};
}

// Of an agent that is not to stay, whoever was at it. What it has left is known to the servers, which would
// have the next one remove itself, too.
void clear(const std::string& company, const fs::path& folder) {
    common::wts::KillProcessesInFolder(folder, std::chrono::seconds(5));
    common::serviceutils::stopAndDeleteService(common::util::findAgentsService(folder, company));
    common::util::removeFolder(folder);
    common::MemoryParams none;
    common::util::removeCredentialProvider(none);
    registryOf(company + "\\Spare").removeValue(param::CompanyToken);
    registryOf(company).removeValue(param::DeviceToken);
}

// Windows starts it again after some seconds, if this process doesn't.
void stopForRestart(const std::wstring& serviceName, const fs::path& folder) {
    using common::serviceutils::CustomControl;
    common::serviceutils::StopService(serviceName, folder,
                                      static_cast<DWORD>(CustomControl::RestartYourself));
}

// What the servers say anew takes the place of what the agent had, wherever that stands. Who it is, it keeps.
void addSettings(const fs::path& fresh, const fs::path& folder, const std::string& settings) {
    const auto require = [](bool isDone) {
        if (!isDone) throw std::runtime_error("The settings can't be written");
    };
    constexpr auto access = common::IParams::AccessLevel::ReadWrite;
    const auto agentFile = fresh / common::agentFile;
    require(common::replaceFile(text::toWide(agentFile.string()), settings));
    // As far as they may set them.
    const auto received = common::openMainFile(agentFile, common::IParams::AccessLevel::ReadOnly);
    if (!received->hasValue(param::CompanyId)) throw std::runtime_error("The settings can't be read");
    std::map<std::string, std::string> values;
    // The servers may have removed the agent that is there, which has not heard of it yet. This one is to
    // stay.
    if (fs::exists(folder / common::agentFile)) values[param::InstalledAnew.name] = "1";
    // Whatever the registry says.
    for (const auto* const flag : {&param::NoUpdate, &param::Offline}) values[flag->name] = "0";
    // What the registry said instead of the agent's file goes with that.
    auto registry = registryOf(received->getValue(param::CompanyId));
    std::map<std::string, std::string> former;
    for (const auto& key : received->keys()) {
        values[key] = received->getValue(key);
        if (registry.hasValue(key)) former[key] = registry.getValue(key);
    }
    require(common::JsonFileParams(text::toWide((folder / common::agentFile).string()), access)
                .setValues(former));

    const auto copy = [&](const char* name) {
        auto path = text::toWide((fresh / name).string());
        require(common::replaceFile(path, common::readOwnFile(folder / name)));
        // What they no longer say is over. Texts tell who the agent is, too.
        common::JsonFileParams file(path, access);
        for (const auto* const row : param::Parameter::all()) {
            if (row->isNumber() && row->isSetBy(param::Installer) && row->copied != param::Never)
                file.removeValue(row->name);
        }
        return path;
    };
    require(common::JsonFileParams(copy(common::agentFile), access).setValues(values));
    // The agent's first start writes it, and looks there when its own file is lost.
    constexpr auto mandatory = "mandatory.json";
    common::MemoryParams said;
    for (const auto& [key, value] : values) said.setValue(key, value);
    if (fs::exists(folder / mandatory)) require(common::MandatoryParams::write(said, copy(mandatory)));
    // The process checker's own.
    constexpr auto noted = "pc.json";
    if (fs::exists(folder / noted)) copy(noted);
    // Not before: a full disk loses nothing.
    for (const auto& key : received->keys()) registry.removeValue(key);
}

// Windows starts a service again that has been at work, but none that ends on its way there. False also when
// somebody has removed the agent meanwhile.
bool startAgain(const std::wstring& serviceName, const fs::path& folder) {
    constexpr int tries = 20;
    for (int i = 0; i < tries && isInstalled(serviceName, folder); ++i) {
        if (i > 0) Sleep(500);
        const auto result = common::serviceutils::startService(serviceName);
        if (result == common::serviceutils::StartResult::Started ||
            common::serviceutils::isServiceRunning(serviceName))
            return isInstalled(serviceName, folder);
    }
    return false;
}

// Puts what this package brings in the place of what is there, until the new agent works. Whatever can go
// wrong on the disk does so before the one that is at work has to stop.
void bringFiles(const std::wstring& serviceName, const fs::path& folder, const std::string& settings) {
    const auto fresh = common::util::updateFolder(folder) / "new";
    fs::create_directories(fresh);
    unpackPrograms(fresh);
    const fs::directory_iterator brought(fresh);
    // Somebody may have taken one of them away since.
    const bool areThere = std::all_of(begin(brought), end(brought), [&](const auto& program) {
        return common::util::hasOwnSigner(folder / program.path().filename());
    });
    if (areThere && hasNewerPrograms(folder)) {
        common::Logger("Update").info("The programs there are newer, and stay");
        fs::remove_all(fresh);
        fs::create_directory(fresh);
    } else {
        checkStart(fresh);
    }
    const auto stop = [&] {
        if (!serviceName.empty()) stopForRestart(serviceName, folder);
    };
    stop();
    // Not before: an agent that runs writes down what it knows. On a slow disk Windows has started it again
    // after each step.
    if (!settings.empty()) addSettings(fresh, folder, settings);
    stop();
    if (!common::util::replaceFiles(fresh, folder))
        throw std::runtime_error("What is there can't be replaced");
    stop();
    common::util::beginTrial(folder);
}

// What is as its signer has made it may hang or end on this computer all the same. So its process checker has
// to have had an answer from it.
void waitForAnswer(const std::wstring& serviceName, const fs::path& folder) {
    const auto trial = common::util::trialMark(folder);
    waitUntil([&] { return !fs::exists(trial) || isStopped(serviceName); }, std::chrono::seconds(90));
    if (!isInstalled(serviceName, folder))
        throw std::runtime_error("It was removed meanwhile: " + text::toUtf8(serviceName));
    if (fs::exists(trial))
        throw std::runtime_error("This package's agent does not work here: " + text::toUtf8(serviceName));
}

// The former agent goes on, unless an administrator has stopped it.
void bringBack(const std::wstring& serviceName, const fs::path& folder) {
    const bool isMeant = isStopped(serviceName);
    if (fs::exists(common::util::trialMark(folder))) stopForRestart(serviceName, folder);
    if (!common::util::undoUpdate(folder)) return;
    common::Logger("Update").error("The new programs have given way to the former ones");
    // At its start it would fetch again what was only cut off.
    common::JsonFileParams file(text::toWide((folder / common::agentFile).string()),
                                common::IParams::AccessLevel::ReadWrite);
    file.setValue(param::UpdateTryCount, std::to_string(std::max(2, file.getInt(param::UpdateTryCount, 0))));
    if (!isMeant) startAgain(serviceName, folder);
}

} // namespace

Order::Order(const common::IParams& starter)
    : _name(text::toWide(starter.getValue(param::arguments))), _text(_name) {}

bool Order::isTakenBack() const {
    return !_name.empty() && _text.text().empty();
}

void Order::check() const {
    if (isTakenBack()) throw std::runtime_error("The customer does not want it any more");
}

void install(const std::string& settingsUrl, const common::IParams& starter, const Order& order) {
    common::Logger logger("Installation");
    const auto settings = fetchSettings(settingsUrl);
    const auto params = read(settings);
    const auto company = companyIn(params);
    checkServers(params);
    const auto folder = common::util::agentsFolder() / company;
    takeTurn(folder);
    // One that is being removed takes leave of the servers. At the start of the computer, another one may
    // take a while, and would be gone if it were replaced meanwhile.
    waitUntil([&] { return !fs::exists(common::util::removalMark(folder)); }, std::chrono::seconds(30));
    const auto former = common::util::findAgentsService(folder, company);
    waitUntil([&] { return statusOf(former).dwCurrentState != SERVICE_START_PENDING; },
              std::chrono::minutes(1));
    order.check();
    const bool isAtWork = common::serviceutils::isServiceRunning(former);
    logger.info("Installing the agent of company %s in %s", company.c_str(), folder.c_str());
    if (isInstalled(former, folder)) {
        try {
            common::util::undoUpdate(folder);
            bringFiles(former, folder, settings);
        } catch (const std::exception&) {
            bringBack(former, folder);
            if (isInstalled(former, folder)) throw;
        }
    }
    // Or it has just been removed.
    const bool isNew = !isInstalled(former, folder);
    try {
        if (isNew) {
            clear(company, folder);
            bringFiles({}, folder, settings);
        }
        order.check();
        if (!isNew && isAtWork) {
            startAgain(former, folder);
        } else if (const int code = registerAgent(folder, starter); code != 0) {
            throw std::runtime_error("The agent is no service, code " + std::to_string(code));
        }
        waitForAnswer(common::util::findAgentsService(folder, company), folder);
        if (isNew) order.check();
    } catch (const std::exception&) {
        isNew ? clear(company, folder) : bringBack(former, folder);
        throw;
    }
}

void update(const std::wstring& serviceName, const fs::path& folder) {
    const auto name = text::toUtf8(serviceName);
    // The servers say what a new package begins with, and could name any service of the computer. That of a
    // support session has no agent's file beside it.
    if (!fs::exists(folder / common::agentFile) || !common::util::hasOwnSigner(programOf(serviceName)))
        throw std::runtime_error("This is no agent's service: " + name);
    takeTurn(folder);
    common::Logger("Update").info("Updating %s in %s", name.c_str(), folder.c_str());
    if (!isInstalled(serviceName, folder))
        throw std::runtime_error("No service of this name runs there: " + name);
    common::util::undoUpdate(folder);
    if (hasNewerPrograms(folder))
        throw std::runtime_error("The agent there is newer than this package: " + name);
    if (isStopped(serviceName)) throw std::runtime_error("An administrator has stopped it: " + name);
    try {
        bringFiles(serviceName, folder, {});
        startAgain(serviceName, folder);
        waitForAnswer(serviceName, folder);
    } catch (const std::exception&) {
        bringBack(serviceName, folder);
        throw;
    }
}

} // namespace package

#include "Agent.h"

#include <algorithm>
#include <chrono>
#include <stdexcept>
#include <utility>
#include <vector>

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
#include "text/Random.h"
#include "text/Text.h"
#include "windows.h"

namespace package {

namespace fs = std::filesystem;

namespace {

using common::util::Trial;

constexpr auto mainProgram = "VeyradeskUnattended.exe";

// Gone with everything in it when it has served, and before, if a package was killed here. What was replaced
// comes back then, unless the update has been settled: the new programs have not proved themselves.
class Staging {
public:
    explicit Staging(const fs::path& folder)
        : path(common::util::updateFolder(folder) / common::util::generateRandomString(8)), _folder(folder) {
        // What is still to come back would be replaced once more, and lost.
        if (!common::util::undoUpdate(_folder) && common::util::trialOf(_folder) != Trial::First)
            throw std::runtime_error("The former programs can't come back yet");
        fs::create_directories(path);
    }
    ~Staging() { common::util::undoUpdate(_folder); }
    Staging(const Staging&) = delete;
    Staging& operator=(const Staging&) = delete;

    const fs::path path;

private:
    const fs::path _folder;
};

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
    constexpr int polls = 600;
    const auto file = text::toWide(common::util::packageLock(folder).string());
    fs::create_directories(folder.parent_path());
    for (int i = 0; i < polls; ++i) {
        if (common::FileLock::acquire(file)) return;
        Sleep(500);
    }
    throw std::runtime_error("Another package does not come to its end");
}

fs::path programOf(const std::wstring& serviceName) {
    return common::util::programOf(common::serviceutils::commandOf(serviceName));
}

// An agent that is being removed has a service too: that one removes it.
bool isInstalled(const std::wstring& serviceName, const fs::path& folder) {
    std::error_code error;
    return common::serviceutils::isToStay(serviceName) &&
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

// A removed agent's service removes its folder, and would take the next one, too. Whether there was one.
bool endRemoval(const std::wstring& serviceName) {
    constexpr int polls = 80;
    const auto isAtWork = [&] {
        const auto state = statusOf(serviceName).dwCurrentState;
        return state != 0 && state != SERVICE_STOPPED;
    };
    for (int i = 0; i < polls && isAtWork(); ++i) Sleep(500);
    return common::serviceutils::isToStay(serviceName) &&
           common::serviceutils::deleteServiceEntry(serviceName);
}

// By common::util::commandRemoving. Anybody may have a console open.
bool isBeingCleared() {
    const auto all = common::wts::FindProcessesByPath(common::util::systemProgram("cmd.exe"));
    return std::any_of(all.begin(), all.end(), helper::isTrusted);
}

// An agent that removes itself leaves its folder after some seconds, to whoever then clears it. That one
// tries again and again while something stays, and would take the new agent, too.
void waitForRemoval(const fs::path& folder) {
    constexpr int polls = 200, mostPolls = 500;
    for (int i = 0; i < mostPolls && fs::exists(folder) && (i < polls || isBeingCleared()); ++i) Sleep(100);
}

// What removals could only put aside.
void removeLeftovers() {
    std::error_code missing;
    std::vector<fs::path> leftovers;
    for (const auto& agent : fs::directory_iterator(common::util::agentsFolder(), missing))
        if (agent.path().filename().string().find(".old-") != std::string::npos)
            leftovers.push_back(agent.path());
    for (const auto& leftover : leftovers) common::util::removeLeftover(leftover);
}

// At the start of the computer it may take a while. One that is replaced meanwhile would be gone afterwards.
void waitForStart(const std::wstring& serviceName) {
    constexpr int polls = 120;
    for (int i = 0; i < polls && statusOf(serviceName).dwCurrentState == SERVICE_START_PENDING; ++i)
        Sleep(500);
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
bool doProgramsStart(const fs::path& programs, const fs::path& staging) {
    const auto folder = staging / "trial";
    fs::create_directory(folder);
    int code = -1;
    try {
        code = run(programs / "VeyradeskProcessChecker.exe", L" -Service -ApplicationType 4 -WorkFolder " +
                                                                 text::quoted(text::toWide(folder.string())));
    } catch (const std::runtime_error& failure) {
        common::Logger("Update").error("%s", failure.what());
    }
    if (code == 0 || code == ERROR_ALREADY_EXISTS) return true;
    common::Logger("Update").error("The programs in %s do not start here, code %d", programs.c_str(), code);
    return false;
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

// Of a new agent. Its service may be on its way up, or whoever registers it still at that.
void takeBack(const std::string& company, const fs::path& folder) {
    common::wts::KillProcessesInFolder(folder, std::chrono::seconds(5));
    common::serviceutils::stopAndDeleteService(common::util::findAgentsService(folder, company));
    common::util::removeFolder(folder);
    common::MemoryParams none;
    common::util::removeCredentialProvider(none);
    registryOf(company + "\\Spare").removeValue(param::CompanyToken);
    registryOf(company).removeValue(param::DeviceToken);
}

void stopForRestart(const std::wstring& serviceName, const fs::path& folder) {
    using common::serviceutils::CustomControl;
    common::serviceutils::StopService(serviceName, folder,
                                      static_cast<DWORD>(CustomControl::RestartYourself));
}

// What the servers say anew takes the place of what the agent had, wherever that stands. Who it is, it keeps.
// Its former files come back as its programs do.
void takeSettings(const std::wstring& serviceName, const fs::path& staging, const fs::path& folder,
                  const std::string& settings) {
    const auto require = [](bool isDone) {
        if (!isDone) throw std::runtime_error("The settings can't be written");
    };
    const auto received = text::toWide((staging / common::agentFile).string());
    require(common::replaceFile(received, settings));
    // As far as they may set them.
    const auto fresh =
        common::openMainFile(staging / common::agentFile, common::IParams::AccessLevel::ReadOnly);
    if (!fresh->hasValue(param::CompanyId)) throw std::runtime_error("The settings can't be read");
    std::map<std::string, std::string> values;
    // The servers may have removed the agent that is there, which has not heard of it yet. This one is to
    // stay.
    if (fs::exists(folder / common::agentFile)) values[param::InstalledAnew.name] = "1";
    // Whatever the registry says.
    for (const auto* const flag : {&param::NoUpdate, &param::Offline}) values[flag->name] = "0";
    // What the registry said instead of the agent's file goes with that.
    auto registry = registryOf(fresh->getValue(param::CompanyId));
    std::map<std::string, std::string> former;
    for (const auto& key : fresh->keys()) {
        values[key] = fresh->getValue(key);
        if (registry.hasValue(key)) former[key] = registry.getValue(key);
    }
    constexpr auto access = common::IParams::AccessLevel::ReadWrite;
    require(common::JsonFileParams(text::toWide((folder / common::agentFile).string()), access)
                .setValues(former));

    const auto copy = [&](const char* name) {
        auto path = text::toWide((staging / name).string());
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
    // On a slow disk Windows has started it again by now. It would write its former settings back.
    if (!serviceName.empty()) stopForRestart(serviceName, folder);
    replacePrograms(staging, folder);
    // Not before: a full disk loses nothing.
    for (const auto& key : fresh->keys()) registry.removeValue(key);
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

// Who removes an agent that a package has just brought has the last word.
struct RemovedSince : std::runtime_error {
    using runtime_error::runtime_error;
};

// What is as its signer has made it may hang or end on this computer all the same. So its process checker has
// to have had an answer from it.
bool comesToWork(const std::wstring& serviceName, const fs::path& folder) {
    constexpr int polls = 180;
    const auto proof = common::util::proofOfUpdate(folder);
    // The agent that was here may have brought one, if it was on trial itself.
    fs::remove(proof);
    if (!startAgain(serviceName, folder)) return false;
    // A removal takes them all.
    const auto isOnTrial = [&] { return common::util::trialOf(folder) != Trial::Over; };
    for (int i = 0; i < polls && !fs::exists(proof) && isOnTrial() && !isStopped(serviceName); ++i)
        Sleep(500);
    if (!isInstalled(serviceName, folder))
        throw RemovedSince("It was removed meanwhile: " + text::toUtf8(serviceName));
    return fs::exists(proof);
}

// The end of each installation and update. An agent that does not work, or is no longer wanted, gives way to
// the one before it, if there is one, whose service starts as it did.
void bringToWork(const std::wstring& serviceName, const fs::path& folder, const Order& order,
                 bool wasStopped = false, DWORD startType = SERVICE_NO_CHANGE) {
    const auto name = text::toUtf8(serviceName);
    const bool works = comesToWork(serviceName, folder);
    if (works && !order.isTakenBack()) return common::util::settleUpdate(folder);
    if (!isInstalled(serviceName, folder)) throw std::runtime_error("It was being removed: " + name);
    const std::runtime_error failure(works ? "The customer does not want it any more"
                                           : "This package's agent does not work here: " + name);
    if (common::util::trialOf(folder) == Trial::First) throw failure;
    common::Logger("Update").error("The new programs give way to the former ones");
    common::serviceutils::setStartType(serviceName, startType);
    // Who still wants an agent gets the former one, unless an administrator has stopped it since.
    const bool staysStopped = isStopped(serviceName) || (order.isTakenBack() && wasStopped);
    if (staysStopped) {
        common::serviceutils::StopService(serviceName, folder);
    } else {
        stopForRestart(serviceName, folder);
    }
    common::util::undoUpdate(folder);
    // At its start it would fetch again what was only cut off.
    common::JsonFileParams file(text::toWide((folder / common::agentFile).string()),
                                common::IParams::AccessLevel::ReadWrite);
    file.setValue(param::UpdateTryCount, std::to_string(std::max(2, file.getInt(param::UpdateTryCount, 0))));
    if (!staysStopped) startAgain(serviceName, folder);
    throw failure;
}

// Those of this package, once they have shown that they start here.
void bringPrograms(const fs::path& staging, const fs::path& folder) {
    const auto programs = staging / "programs";
    fs::create_directory(programs);
    unpackPrograms(programs);
    const fs::directory_iterator brought(programs);
    // Somebody may have taken one of them away since.
    const bool areThere = std::all_of(begin(brought), end(brought), [&](const auto& program) {
        return common::util::hasOwnSigner(folder / program.path().filename());
    });
    if (areThere && hasNewerPrograms(folder))
        return common::Logger("Update").info("The programs there are newer, and stay");
    if (!doProgramsStart(programs, staging))
        throw std::runtime_error("This package's programs do not start here");
    replacePrograms(programs, folder);
}

// Who installs an agent that is there already has new settings for it.
void replaceAgent(const std::wstring& serviceName, const fs::path& folder, const Order& order,
                  const std::string& settings = {}) {
    common::Logger logger("Update");
    const auto name = text::toUtf8(serviceName);
    logger.info("Updating %s in %s", name.c_str(), folder.c_str());
    if (!isInstalled(serviceName, folder))
        throw std::runtime_error("No service of this name runs there: " + name);

    // Whatever can go wrong on the disk does so while the old agent is at work. It goes on with the old
    // programs, which stay there until the new agent has proved itself.
    const Staging staging(folder);
    if (settings.empty() && hasNewerPrograms(folder))
        throw std::runtime_error("The agent there is newer than this package: " + name);
    bringPrograms(staging.path, folder);
    // If this process ends before it starts the service again, Windows does; and the process checker takes
    // back what has not proved itself.
    stopForRestart(serviceName, folder);
    // Not before: an agent that runs writes down what it knows.
    if (!settings.empty()) takeSettings(serviceName, staging.path, folder, settings);
    if (isStopped(serviceName)) throw std::runtime_error("An administrator has stopped it: " + name);
    bringToWork(serviceName, folder, order);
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
    order.check();
    const auto serviceName = common::util::findAgentsService(folder, company);
    waitForStart(serviceName);
    if (common::serviceutils::isServiceRunning(serviceName)) {
        logger.info("The agent of company %s is there already", company.c_str());
        try {
            return replaceAgent(serviceName, folder, order, settings);
        } catch (const RemovedSince&) {
            throw;
        } catch (const std::exception& failure) {
            if (isInstalled(serviceName, folder)) throw;
            logger.info("It was being removed: %s", failure.what());
        }
    }

    // What a removed agent has left is known to the servers, which would have the new one remove itself, too.
    const bool isNew = !isInstalled(serviceName, folder);
    // Its registration has it start with the computer.
    const auto startType = common::serviceutils::startTypeOf(serviceName);
    const bool wasStopped = isStopped(serviceName) || startType == SERVICE_DEMAND_START;
    if (isNew) {
        if (!endRemoval(serviceName)) waitForRemoval(folder);
        order.check();
        // They would go on removing what they were part of.
        common::wts::KillProcessesInFolder(folder, std::chrono::seconds(5));
        common::util::removeFolder(folder);
        removeLeftovers();
        registryOf(company).removeValue(param::DeviceToken);
    }
    logger.info("Installing the agent of company %s in %s", company.c_str(), folder.c_str());
    fs::create_directories(folder);
    try {
        const Staging staging(folder);
        if (isNew && !common::util::setTrial(folder, Trial::First))
            throw std::runtime_error("Its trial can't be written down");
        bringPrograms(staging.path, folder);
        takeSettings(serviceName, staging.path, folder, settings);
        if (starter.getBool(param::HasRefused, false))
            common::JsonFileParams(text::toWide((folder / common::agentFile).string()),
                                   common::IParams::AccessLevel::ReadWrite)
                .setBool(param::HasRefused, true);
        order.check();
        const int code = registerAgent(folder, starter);
        if (code != 0) logger.error("The agent is no service, code %d", code);
        // One that was there comes back below, unless this one works all the same.
        if (code != 0 && isNew)
            throw std::runtime_error("The agent is no service, code " + std::to_string(code));
        bringToWork(common::util::findAgentsService(folder, company), folder, order, wasStopped, startType);
    } catch (const std::exception&) {
        if (isNew) takeBack(company, folder);
        throw;
    }
}

void update(const std::wstring& serviceName, const fs::path& folder) {
    // The servers say what a new package begins with, and could name any service of the computer. That of a
    // support session has no agent's file beside it.
    if (!fs::exists(folder / common::agentFile) || !common::util::hasOwnSigner(programOf(serviceName)))
        throw std::runtime_error("This is no agent's service: " + text::toUtf8(serviceName));
    takeTurn(folder);
    if (common::util::trialOf(folder) == Trial::First)
        throw std::runtime_error("This agent's installation was cut off, and it is to go");
    replaceAgent(serviceName, folder, Order(common::MemoryParams()));
}

} // namespace package

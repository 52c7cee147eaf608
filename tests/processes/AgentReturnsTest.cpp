// A computer with the agent on it comes back by itself, whatever has ended the agent or keeps it from its
// work.

#include <sys/stat.h>
#include <unistd.h>

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <fstream>
#include <future>
#include <map>
#include <optional>
#include <thread>

#include <catch2/catch.hpp>

#include "common/logging/Logger.h"
#include "common/params/JsonFileParams.h"
#include "common/params/RegistryParams.h"
#include "platform/desktop/MachineMessages.h"
#include "platform/machine/Services.h"
#include "platform/system/ProcessTable.h"
#include "support/ActAs.h"
#include "support/Contents.h"
#include "support/Customer.h"
#include "support/Disturbance.h"
#include "support/HelperPackage.h"
#include "support/InstalledAgent.h"
#include "support/NextPackage.h"
#include "support/ParameterFile.h"
#include "support/Reach.h"
#include "system/AgentPrograms.h"
#include "system/Services.h"
#include "system/SessionProcesses.h"
#include "text/Text.h"
#include "windows.h"

namespace {

constexpr auto agent = Reach::program;
constexpr auto processChecker = "VeyradeskProcessChecker.exe";
constexpr auto updater = "unattended-updater.exe";
constexpr auto library = "libVeyradeskRemoteSupport.so";

struct InstalledReach : Reach {
    InstalledReach() {
        install("1001");
        REQUIRE(isBack());
    }
    bool isBack() const { return lists({"1 ", "Windows 10"}); }
    bool says(const std::string& state) const {
        return Installation::waitFor([&] {
            return machine.play("services").find("VDKRemoteSupport_1001  " + state) != std::string::npos;
        });
    }
    std::filesystem::path folder() const { return Reach::folder("1001"); }
    // By an installation with these settings.
    void repair(const std::string& settings) const {
        service.tell("give " + settings);
        install("1001");
        REQUIRE(isBack());
    }
};

// As well signed as any, but one of its programs is another.
std::filesystem::path packageWith(const std::filesystem::path& folder, const std::string& program,
                                  const std::filesystem::path& other) {
    const auto programs = folder / "programs", archive = folder / "programs.zip",
               package = folder / "new.exe";
    std::filesystem::create_directory(programs);
    for (const std::string each : {agent, processChecker, library})
        std::filesystem::copy_file(each == program ? other.string() : built("bin/" + each), programs / each);
    pack(programs, archive, "zip -0qr");
    // Of two archives behind a program, the last one counts.
    std::ofstream(package, std::ios::binary)
        << contentsOf(built("tools/next-updater.exe")) << contentsOf(archive);
    std::filesystem::permissions(package, std::filesystem::perms::owner_all);
    sign(package);
    return package;
}

// It is on its way up for a moment only. False when it does not come.
bool signalOnWayUp(const std::wstring& service, int signal) {
    const auto isHit = [&] {
        const auto found = platform::findService(service);
        return found && found->process && !found->isConnected &&
               kill(static_cast<pid_t>(found->process->id), signal) == 0;
    };
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (!isHit()) {
        if (std::chrono::steady_clock::now() > end) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return true;
}

void killProgram(const std::filesystem::path& program) {
    for (const auto process : common::wts::FindProcessesByPath(program))
        kill(static_cast<pid_t>(process), SIGKILL);
}

// As the system's restart manager does for the installer of another program.
void close(unsigned process) {
    REQUIRE(platform::postToProcess(process, WM_QUERYENDSESSION, 0, ENDSESSION_CLOSEAPP));
    REQUIRE(platform::postToProcess(process, WM_ENDSESSION, TRUE, ENDSESSION_CLOSEAPP));
}

} // namespace

TEST_CASE("Who ends the agent without removing it has it back") {
    const InstalledReach reach;
    const auto& machine = reach.machine;
    const auto comesBack = [&](const char* what, const auto& end) {
        INFO(what);
        const auto former = machine.waitForProcess(agent);
        end();
        machine.waitForProcess(agent, former);
        CHECK(reach.isBack());
    };
    comesBack("a shutdown that is called off", [&] { machine.play("end-session"); });
    comesBack("its program is closed", [&] { close(machine.waitForProcess(agent)); });
    comesBack("its watchdog is closed", [&] { close(machine.waitForProcess(processChecker)); });
    comesBack("somebody ends the update that has stopped it", [&] {
        const auto hanging = machine.waitForProcess(agent);
        reach.service.tell("update 1 6.2");
        machine.waitForProcess(updater);
        // So the stop takes some seconds.
        kill(static_cast<pid_t>(hanging), SIGSTOP);
        REQUIRE(reach.says("stop"));
        for (const auto& file : std::filesystem::recursive_directory_iterator(reach.folder() / "downloads"))
            killProgram(file.path());
    });
    comesBack("its service dies on its way up, for which Windows does not start it again", [&] {
        auto killer =
            std::async(std::launch::async, [] { return signalOnWayUp(Reach::serviceOf("1001"), SIGKILL); });
        CHECK(reach.installs("1001", built("tools/next-updater.exe")));
        CHECK(killer.get());
    });

    // An administrator means it, until the computer starts anew.
    {
        const ActAs administrator(platform::systemIdentity());
        REQUIRE(common::serviceutils::StopService(Reach::serviceOf("1001"), reach.folder()));
    }
    REQUIRE(reach.lists({"1 ", "away"}));
    // Also where an update was on its way.
    const auto update = built("tools/next-updater.exe") + " -serviceId " +
                        text::toUtf8(Reach::serviceOf("1001")) + " -wd '" + reach.folder().string() + '\'';
    CHECK(std::system(update.c_str()) != 0);
    CHECK_FALSE(
        Installation::waitFor([&] { return !machine.running(agent).empty(); }, std::chrono::seconds(8)));
    machine.play("restart");
    CHECK(reach.isBack());
}

TEST_CASE("A package whose agent ends at once on this computer leaves the former one at work") {
    const InstalledReach reach;
    const auto package = packageWith(reach.machine.machine().folder(), agent, "/bin/false");
    reach.repair(R"("UpdatePeriodInM":77)");
    reach.service.tell(R"(give "UpdatePeriodInM":5)");
    auto installation = std::async(std::launch::async, [&] { return reach.installs("1001", package); });
    const bool isKilled = GENERATE(false, true);
    if (isKilled) {
        const auto trial = common::util::trialMark(reach.folder());
        REQUIRE(Installation::waitFor([&] { return std::filesystem::exists(trial); }));
        REQUIRE(reach.lists({"1 ", "away"}));
        REQUIRE(reach.says("run"));
        killProgram(package);
    }
    CHECK_FALSE(installation.get());
    CHECK(reach.isBack());
    CHECK(parameterIn(reach.folder() / "unattended.json", "UpdatePeriodInM") == "77");
    reach.service.tell("give");
    CHECK(reach.installs("1001", built("tools/next-updater.exe")));
    CHECK(reach.isBack());
}

TEST_CASE("Settings that lead an agent nowhere neither disturb one nor bring one") {
    const InstalledReach reach;
    const auto process = reach.machine.waitForProcess(agent);
    reach.service.tell(R"(give "WebsiteUrl":")" + GENERATE(as<std::string>(), "x", "https://127.0.0.1:9") +
                       '"');
    CHECK_FALSE(reach.installs("1001"));
    CHECK_FALSE(reach.installs("1002"));
    CHECK(reach.machine.running(agent) == std::vector{process});
    CHECK_FALSE(std::filesystem::exists(reach.Reach::folder("1002")));
}

TEST_CASE(
    "An agent that hangs makes way for the last one that worked, also after a package that was killed") {
    const InstalledReach reach;
    const auto program = reach.folder() / agent, replaced = reach.folder() / "update" / "old" / agent;
    const auto former = reach.machine.waitForProcess(agent);
    // It had just replaced the programs.
    std::filesystem::create_directories(replaced.parent_path());
    std::filesystem::create_hard_link(program, replaced);
    std::ofstream(reach.folder() / "update" / "undo").close();
    std::filesystem::copy_file("/bin/false", reach.folder() / "new");
    std::filesystem::rename(reach.folder() / "new", program);

    auto installation = std::async(std::launch::async,
                                   [&] { return reach.installs("1001", built("tools/next-updater.exe")); });
    // Each of them: the first ones may be on their way out.
    while (installation.wait_for(std::chrono::milliseconds(10)) != std::future_status::ready) {
        for (const auto process : reach.machine.running(agent)) {
            if (process != former && agentVersion(reach.folder()) == nextVersion)
                kill(static_cast<pid_t>(process), SIGSTOP);
        }
    }
    CHECK_FALSE(installation.get());
    CHECK(reach.isBack());
    CHECK(agentVersion(reach.folder()) == common::clientVersion);
}

TEST_CASE("An agent that crashes at its work is not installed, and gives way to what was there") {
    const Reach reach;
    const bool isThere = GENERATE(false, true);
    // The next process may be up when the last one would have been asked whether it works.
    const auto life = std::chrono::milliseconds(isThere ? 0 : 700);
    if (isThere) {
        reach.install("1001");
        const ActAs administrator(platform::systemIdentity());
        REQUIRE(common::serviceutils::StopService(Reach::serviceOf("1001"), reach.folder("1001")));
    }
    auto installation = std::async(std::launch::async,
                                   [&] { return reach.installs("1001", built("tools/next-updater.exe")); });
    while (installation.wait_for(std::chrono::milliseconds(10)) != std::future_status::ready) {
        if (agentVersion(reach.folder("1001")) != nextVersion) continue;
        for (const auto process : reach.machine.running(agent)) {
            // What makes it a service works.
            if (contains(contentsOf("/proc/" + std::to_string(process) + "/cmdline"), "-regsvc")) continue;
            std::this_thread::sleep_for(life);
            kill(static_cast<pid_t>(process), SIGKILL);
        }
    }
    CHECK_FALSE(installation.get());
    if (isThere) {
        CHECK(reach.lists({"1 ", "Windows 10"}));
        CHECK(agentVersion(reach.folder("1001")) == common::clientVersion);
    } else {
        CHECK(reach.isRemoved("1001"));
    }
}

TEST_CASE("Who stops an agent that has just been brought has the former one as it was") {
    const InstalledReach reach;
    reach.repair(R"("UpdatePeriodInM":77)");
    const auto former = reach.machine.waitForProcess(agent);
    reach.service.tell(R"(give "UpdatePeriodInM":5)");
    auto installation = std::async(std::launch::async,
                                   [&] { return reach.installs("1001", built("tools/next-updater.exe")); });
    // It has not yet shown that it works.
    kill(static_cast<pid_t>(reach.machine.waitForProcess(agent, former)), SIGSTOP);
    REQUIRE(agentVersion(reach.folder()) == nextVersion);
    {
        const ActAs administrator(platform::systemIdentity());
        REQUIRE(common::serviceutils::StopService(Reach::serviceOf("1001"), reach.folder()));
    }
    CHECK_FALSE(installation.get());
    CHECK(agentVersion(reach.folder()) == common::clientVersion);
    CHECK(parameterIn(reach.folder() / "unattended.json", "UpdatePeriodInM") == "77");
    CHECK_FALSE(Installation::waitFor([&] { return !reach.machine.running(agent).empty(); },
                                      std::chrono::seconds(8)));
    reach.machine.play("restart");
    CHECK(reach.isBack());
}

TEST_CASE("An installation that fails because its service takes too long to start leaves nothing") {
    const Reach reach;
    auto installation = std::async(std::launch::async, [&] { return reach.installs("1001"); });
    CHECK(signalOnWayUp(Reach::serviceOf("1001"), SIGSTOP));
    CHECK_FALSE(installation.get());
    CHECK_FALSE(std::filesystem::exists(reach.folder("1001")));
    CHECK_FALSE(platform::findService(Reach::serviceOf("1001")));
    CHECK(reach.machine.play("registry HKLM/SOFTWARE").find("CompanyToken") == std::string::npos);
    CHECK(reach.installs("1001"));
    CHECK(reach.lists({"1 ", "Windows 10"}));
}

TEST_CASE("A first installation that is killed does not hold up the next one") {
    const Reach reach;
    const auto package = built("tools/unattended-updater.exe");
    const std::string last =
        GENERATE(as<std::string>(), library, "unattended.json", "mandatory.json", "pc.json");
    auto installation = std::async(std::launch::async, [&] { return reach.installs("1001"); });
    REQUIRE(Installation::waitFor([&] { return std::filesystem::exists(reach.folder("1001") / last); }));
    killProgram(package);
    CHECK_FALSE(installation.get());
    // Or a removal was, at its end.
    if (last == library) std::ofstream(common::util::removalMark(reach.folder("1001"))).close();
    const auto beginning = std::chrono::steady_clock::now();
    CHECK(reach.installs("1001"));
    CHECK(std::chrono::steady_clock::now() - beginning < std::chrono::seconds(20));
    CHECK(reach.lists({"Windows 10"}));
}

TEST_CASE("An agent that is installed again while it starts anew is back, also if that takes too long") {
    const InstalledReach reach;
    kill(static_cast<pid_t>(reach.machine.waitForProcess(processChecker)), SIGKILL);
    auto installation = std::async(std::launch::async, [&] { return reach.installs("1001"); });
    CHECK(signalOnWayUp(Reach::serviceOf("1001"), SIGSTOP));
    installation.wait();
    CHECK(reach.isBack());
}

TEST_CASE("A package whose library can't be loaded on this computer does not disturb the agent") {
    const InstalledReach reach;
    const auto process = reach.machine.waitForProcess(agent);
    CHECK_FALSE(reach.installs("1001", packageWith(reach.machine.machine().folder(), library, "/bin/false")));
    CHECK(reach.machine.running(agent) == std::vector{process});
    CHECK(agentVersion(reach.folder()) == common::clientVersion);
}

TEST_CASE("A package that can't replace every program leaves all of them as they were") {
    const InstalledReach reach;
    // Comes after most others.
    const auto obstacle = reach.folder() / "VeyradeskCustomerAttendedApp.exe";
    std::filesystem::remove(obstacle);
    std::filesystem::create_directories(obstacle / "folder");
    const auto programs = [&] {
        std::map<std::string, ino_t> files;
        for (const auto& file : std::filesystem::directory_iterator(reach.folder())) {
            struct stat status {};
            const auto name = file.path().filename().string();
            if (name.find("Veyradesk") != name.npos && stat(file.path().c_str(), &status) == 0)
                files[name] = status.st_ino;
        }
        return files;
    };
    const auto before = programs();
    CHECK_FALSE(reach.installs("1001", built("tools/next-updater.exe")));
    CHECK(programs() == before);
    CHECK_FALSE(std::filesystem::exists(common::util::updateFolder(reach.folder())));
    CHECK(reach.isBack());
    std::filesystem::remove_all(obstacle);
    CHECK(reach.installs("1001", built("tools/next-updater.exe")));
    CHECK(reach.isBack());
}

TEST_CASE("An update whose package is killed stays when its agent works") {
    const InstalledReach reach;
    const auto former = reach.machine.waitForProcess(agent);
    const auto package = built("tools/next-updater.exe");
    auto installation = std::async(std::launch::async, [&] { return reach.installs("1001", package); });
    const auto process = reach.machine.waitForProcess(agent, former);
    killProgram(package);
    REQUIRE_FALSE(installation.get());
    REQUIRE(Installation::waitFor([&] { return !std::filesystem::exists(reach.folder() / "update"); }));
    kill(static_cast<pid_t>(process), SIGKILL);
    reach.machine.waitForProcess(agent, process);
    CHECK(reach.isBack());
    CHECK(agentVersion(reach.folder()) == nextVersion);
}

TEST_CASE("An agent whose package is killed after it has stopped the service starts again") {
    const InstalledReach reach;
    const auto former = reach.machine.waitForProcess(agent);
    {
        const ActAs administrator(platform::systemIdentity());
        std::filesystem::create_directory(common::util::updateFolder(reach.folder()));
        std::ofstream(common::util::restartMark(reach.folder()));
        REQUIRE(common::serviceutils::StopService(Reach::serviceOf("1001"), reach.folder()));
    }
    reach.machine.waitForProcess(agent, former);
    CHECK(reach.isBack());
}

TEST_CASE("An agent that the servers do not know by its token introduces itself anew") {
    const InstalledReach reach;
    const auto process = static_cast<pid_t>(reach.machine.waitForProcess(agent));
    kill(process, SIGSTOP);
    reach.service.tell("renew 1");
    kill(process, SIGKILL);
    REQUIRE(reach.lists({"1 ", "away"}));
    CHECK(reach.isBack());
    CHECK(reach.service.output().find("unknown token") != std::string::npos);
    CHECK(reach.service.tell("devices").find("\n2 ") == std::string::npos);
}

TEST_CASE("Who installs an agent again repairs it") {
    const InstalledReach reach;
    const auto file = text::toWide((reach.folder() / "unattended.json").string());
    const auto spoil = [&](const std::string& key, const std::string& value) {
        const ActAs administrator(platform::systemIdentity());
        REQUIRE(common::serviceutils::StopService(Reach::serviceOf("1001"), reach.folder()));
        common::JsonFileParams(file, common::IParams::AccessLevel::ReadWrite).setValue(key, value);
    };
    const auto startAndInstall = [&] {
        {
            const ActAs administrator(platform::systemIdentity());
            common::serviceutils::startService(Reach::serviceOf("1001"));
        }
        reach.machine.waitForProcess(agent);
        reach.install("1001");
        return reach.isBack();
    };
    spoil("WebsiteUrl", "https://127.0.0.1:9");
    CHECK(startAndInstall());
    {
        const ActAs administrator(platform::systemIdentity());
        common::RegistryParams(common::util::agentKey("1001"), std::make_unique<common::Logger>("Registry"),
                               common::IParams::AccessLevel::ReadWrite)
            .setValue("WebsiteUrl", "https://127.0.0.1:9");
    }
    CHECK(startAndInstall());
    spoil("CompanyToken", "wrong");
    spoil("DeviceToken", "wrong");
    CHECK(startAndInstall());
    CHECK(reach.service.tell("devices").find("\n2 ") == std::string::npos);

    const auto isUpdated = [&] { return parameterIn(reach.folder() / "unattended.json", "NoUpdate") != "1"; };
    reach.repair(R"("NoUpdate":1)");
    CHECK_FALSE(isUpdated());
    reach.repair({});
    CHECK(isUpdated());
    // An address that only seems to be one.
    const auto address = parameterIn(reach.folder() / "unattended.json", "WebsiteUrl");
    reach.service.tell("give \"WebsiteUrl\":\"" + address + "\\u0000x\"");
    CHECK_FALSE(reach.installs("1001"));
    reach.service.tell("give");

    std::filesystem::remove(reach.folder() / "VeyradeskUi.exe");
    for (const auto* const program : {processChecker, agent})
        kill(static_cast<pid_t>(reach.machine.waitForProcess(program)), SIGKILL);
    CHECK(reach.installs("1001"));
    CHECK(reach.isBack());
    CHECK(std::filesystem::exists(reach.folder() / "VeyradeskUi.exe"));
}

TEST_CASE("Who allows it in an agent's session has that agent installed again") {
    const InstalledReach reach;
    // Who sits there is played without windows.
    const auto windows = reach.folder() / "VeyradeskUi.exe";
    std::filesystem::remove(windows);
    std::filesystem::copy_file(built("tests/PlayedWindows"), windows);
    reach.service.tell("reach 1 Anna");
    REQUIRE(customer::sees("system RemoteControlConnected Anna"));
    // A no that is over takes nothing back.
    customer::play("pause");
    REQUIRE(customer::sees("ScreenSharingPaused Anna"));
    customer::play("resume");
    reach.service.tell(R"(give "UpdatePeriodInM":5)");
    reach.service.tell("install-agent 1");
    REQUIRE(customer::sees("question UnattendedAccess"));
    customer::play("allow");
    CHECK(reach.shows("statuses 1", {R"("status": "Installed")"}));
    CHECK(parameterIn(reach.folder() / "unattended.json", "UpdatePeriodInM") == "5");
}

TEST_CASE("An agent that loses one of its files, and later the other, finds the servers") {
    const InstalledReach reach;
    const auto returnsWithout = [&](const char* file) {
        const ActAs administrator(platform::systemIdentity());
        REQUIRE(common::serviceutils::StopService(Reach::serviceOf("1001"), reach.folder()));
        REQUIRE(reach.lists({"1 ", "away"}));
        REQUIRE(std::filesystem::remove(reach.folder() / file));
        common::serviceutils::startService(Reach::serviceOf("1001"));
        return reach.isBack();
    };
    // They have moved since its first start.
    common::JsonFileParams(reach.folder() / "mandatory.json", common::IParams::AccessLevel::ReadWrite)
        .setValue("WebsiteUrl", "https://127.0.0.1:9");
    reach.install("1001");
    REQUIRE(reach.isBack());
    CHECK(returnsWithout("unattended.json"));
    // They don't know it by its own token any more.
    const auto process = static_cast<pid_t>(reach.machine.waitForProcess(agent));
    kill(process, SIGSTOP);
    reach.service.tell("renew 1");
    REQUIRE(std::filesystem::remove(reach.folder() / "unattended.json"));
    kill(process, SIGKILL);
    REQUIRE(reach.lists({"1 ", "away"}));
    CHECK(reach.isBack());

    CHECK(returnsWithout("mandatory.json"));
    // Its watchdog, which starts it, finds it under its new name.
    reach.machine.waitForProcess("VeyradeskUnattendedUi.exe");
}

TEST_CASE("Whoever is installed after a removal that was cut short stays") {
    const InstalledReach reach;
    const auto isNew = [&](const std::string& device) {
        reach.install("1001");
        CHECK(reach.lists({device, "Windows 10"}));
        // The servers would have told it at once.
        return !Installation::waitFor([&] { return reach.service.tell("devices").find(device) != 0; },
                                      std::chrono::seconds(5));
    };
    SECTION("before the agent has heard of it") {
        const auto process = static_cast<pid_t>(reach.machine.waitForProcess(agent));
        kill(process, SIGSTOP);
        reach.service.tell("uninstall 1");
        kill(process, SIGKILL);
        CHECK(isNew("2 "));
    }
    SECTION("when little of it was left") {
        const auto token = parameterIn(reach.folder() / "unattended.json", "DeviceToken");
        reach.service.tell("uninstall 1");
        REQUIRE(Installation::waitFor([&] { return !std::filesystem::exists(reach.folder()); }));
        reach.machine.play("write 'HKLM/SOFTWARE/Veyradesk Remote Support Unattended/1001' DeviceToken " +
                           token);
        CHECK(isNew("2 "));
    }
}

TEST_CASE("A removal comes to its end, also after a loss of power on a full disk") {
    std::optional<OwnDisk> disk;
    if (geteuid() == 0) disk.emplace();
    const InstalledReach reach;
    std::optional<FullDisk> full;
    if (disk) full.emplace(reach.folder().parent_path());

    reach.service.tell("uninstall 1");
    while (!std::filesystem::exists(common::util::removalMark(reach.folder()))) Sleep(1);
    for (const auto& process : platform::runningProcesses()) {
        if (process.id != GetCurrentProcessId()) kill(static_cast<pid_t>(process.id), SIGKILL);
    }
    REQUIRE(std::filesystem::exists(reach.folder() / "unattended.json"));
    reach.machine.play("restart");
    CHECK(reach.isRemoved("1001"));
    CHECK_FALSE(contains(reach.machine.play("registry HKLM/SOFTWARE"), "CompanyToken"));
}

TEST_CASE("A main process that hangs is replaced, and not one that only takes its time") {
    const InstalledAgent client;
    // An earlier start has left the name that the two are linked by.
    std::ofstream(client.folder() / "mandatory.json") << R"({"InstallationId":"here","Salt":"own"})";
    const bool isAgent = GENERATE(true, false);
    if (!isAgent) std::ofstream(client.folder() / "params.json") << '{' << Installation::session << '}';
    const std::string main = isAgent ? agent : "VeyradeskService.exe";
    client.start(processChecker, {"-ApplicationType", isAgent ? "4" : "1"});
    const auto process = client.waitForProcess(main);
    REQUIRE(client.waitForLog(processChecker, "onIpcClientConnected:"));
    const auto isReplaced = [&](std::chrono::seconds limit) {
        return Installation::waitFor([&] { return client.running(main) != std::vector{process}; }, limit);
    };
    kill(static_cast<pid_t>(process), SIGSTOP);
    CHECK_FALSE(isReplaced(std::chrono::seconds(30)));
    kill(static_cast<pid_t>(process), SIGCONT);
    // Its answers count from here.
    CHECK_FALSE(isReplaced(std::chrono::seconds(35)));
    kill(static_cast<pid_t>(process), SIGSTOP);
    CHECK(isReplaced(std::chrono::seconds(90)));
    client.waitForProcess(main, process);
}

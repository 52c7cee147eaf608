// The computer that nobody sits at, from the installation of its agent to its end, as technicians see it.

#include <fcntl.h>
#include <linux/fiemap.h>
#include <linux/fs.h>
#include <sys/ioctl.h>
#include <sys/ptrace.h>
#include <unistd.h>

#include <csignal>
#include <fstream>
#include <future>
#include <iterator>
#include <thread>

#include <catch2/catch.hpp>

#include "common/ScopedHandle.h"
#include "network/proxy/ProxyPasswords.h"
#include "support/ActAs.h"
#include "support/Browser.h"
#include "support/Built.h"
#include "support/Contents.h"
#include "support/ForkedProcess.h"
#include "support/HelperPackage.h"
#include "support/HiddenArchive.h"
#include "support/InputWitness.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/NextPackage.h"
#include "support/ParameterFile.h"
#include "support/Reach.h"
#include "support/ScreenReader.h"
#include "support/ScreenSession.h"
#include "support/SecretSearch.h"
#include "support/ServerProcess.h"
#include "support/StandIn.h"
#include "support/UserProxy.h"
#include "system/AgentPrograms.h"
#include "system/CredentialStorage.h"
#include "system/ProgramStart.h"
#include "system/Services.h"
#include "system/SessionProcesses.h"
#include "system/SignCertificate.h"
#include "text/Text.h"

namespace {

constexpr auto agent = Reach::program;

// The process of the package that is at work there.
pid_t updaterOf(const std::filesystem::path& folder) {
    // Earlier packages can still lie in the folder, so a file counts only if a process runs from
    // it. Where there is none, or no such folder yet, an exception is thrown, which isUpdating
    // below turns into false.
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder / "downloads")) {
        if (file.path().filename() != "unattended-updater.exe") continue;
        const auto processes = common::wts::FindProcessesByPath(file.path());
        if (!processes.empty()) return static_cast<pid_t>(processes.front());
    }
    throw std::runtime_error("no update is under way");
}

// Whether the file would outlive a loss of power. Some file systems can't tell.
bool isOnDisk(const std::filesystem::path& path) {
    constexpr int most = 100;
    // The kernel writes a header and up to 100 extents behind it into this buffer, hence its size
    // and alignment. Zeroing it sets the start to 0 and leaves out FIEMAP_FLAG_SYNC, with which
    // the query itself would write the file out first.
    alignas(fiemap) char room[sizeof(fiemap) + most * sizeof(fiemap_extent)]{};
    auto& map = reinterpret_cast<fiemap&>(room);
    map.fm_length = FIEMAP_MAX_OFFSET;
    map.fm_extent_count = most;
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    const bool isKnown = ioctl(file, FS_IOC_FIEMAP, &map) == 0;
    close(file);
    // An extent with FIEMAP_EXTENT_DELALLOC has no place on the disk yet, as its data are only in
    // memory. One of them decides against the file. A query that fails counts as true, so that the
    // test can run on such file systems.
    return !isKnown || std::none_of(map.fm_extents, map.fm_extents + map.fm_mapped_extents,
                                    [](const auto& part) { return part.fe_flags & FIEMAP_EXTENT_DELALLOC; });
}

} // namespace

TEST_CASE("Whoever names a service for an update changes nothing but an agent") {
    const Reach reach;
    const auto folder = reach.machine.machine().folder() / "Program Files/Printer";
    // An agent's folder has an "update" in it while it is being updated. A package that took this
    // folder for an agent's would not leave it alone.
    std::filesystem::create_directories(folder / "update");
    std::filesystem::copy_file("/usr/bin/true", folder / "printer.exe");
    {
        const ActAs system(platform::systemIdentity());
        const auto manager = OpenSCManagerW(nullptr, nullptr, SC_MANAGER_ALL_ACCESS);
        const auto command = L'"' + text::toWide((folder / "printer.exe").string()) + L'"';
        const auto service =
            CreateServiceW(manager, L"Printer", L"Printer", SERVICE_ALL_ACCESS, SERVICE_WIN32_OWN_PROCESS,
                           SERVICE_DEMAND_START, SERVICE_ERROR_NORMAL, command.c_str(), nullptr, nullptr,
                           nullptr, nullptr, nullptr);
        REQUIRE(service);
        CloseServiceHandle(service);
        CloseServiceHandle(manager);
    }
    const auto updates = [](const std::string& service, const std::filesystem::path& place) {
        const auto update = built("tools/unattended-updater.exe") + " -serviceId " + service + " -wd '" +
                            place.string() + '\'';
        return std::system(update.c_str()) == 0;
    };
    CHECK_FALSE(updates("Printer", folder));
    CHECK(std::filesystem::exists(folder / "update"));
    CHECK_FALSE(std::filesystem::exists(folder / agent));

    // Nor a support session, though that is the client's own.
    const auto& session = reach.machine;
    REQUIRE(session.waitForExit(session.start("VeyradeskService.exe", {"-regsvc"})) == 0u);
    const auto process = session.waitForProcess("VeyradeskProcessChecker.exe");
    CHECK_FALSE(updates("VDKRemoteSupport_attended", session.folder()));
    CHECK(session.waitForProcess("VeyradeskProcessChecker.exe") == process);
}

// One computer goes through everything in turn, and later steps rely on earlier ones: the device
// is looked up as "1 Front desk" after its renaming, and the sessions are numbered 1 to 3 in the
// order in which they were asked for.
TEST_CASE("A computer is within reach from the installation of its agent on, whatever happens to it") {
    const Reach reach;
    // No service can have such a long name, and an agent that is none would be gone with its user. The others
    // would take the names of services that are the client's own.
    for (const auto& unfit : {std::string(245, '7'), std::string("Attended"), std::string("attended_2"),
                              std::string("1001_onetime")}) {
        // The service's name is a prefix of 17 characters and the company: 17 + 245 = 262, more
        // than the 256 that the system allows. As a folder's name 245 would still do, so the
        // package has to refuse before it creates the folder.
        CHECK_FALSE(reach.installs(unfit));
        CHECK_FALSE(std::filesystem::exists(reach.folder(unfit)));
    }
    CHECK(reach.machine.running("VeyradeskProcessChecker.exe").empty());

    reach.install("1001");
    const auto address = outputOf("hostname -I | cut -d ' ' -f 1 | tr -d '\\n'");
    REQUIRE(reach.lists({"company 1001", "Windows 10", address}));
    reach.service.tell("rename 1 Front desk");

    reach.machine.play("lock");
    CHECK(reach.lists({"1 Front desk", "locked"}));
    reach.machine.play("unlock");
    // What lists looks for has to appear. That a text goes away needs a wait of its own.
    CHECK(Installation::waitFor([&] { return !contains(reach.service.tell("devices"), "locked"); }));
    reach.service.tell("cut");
    CHECK(reach.lists({"1 Front desk", "away"}));
    CHECK(reach.lists({"1 Front desk", "Windows 10"}));

    reach.machine.play("user ben administrator");
    reach.machine.play("switch-user ben");
    CHECK(reach.lists({"1 Front desk", address, ", ben"}));

    // Another server has it until the computer starts anew.
    const StandIn other;
    other.tell("admit any");
    reach.service.tell("move 1 " + other.url());
    CHECK(Installation::waitFor([&] { return contains(other.tell("devices"), "Windows 10"); }));
    CHECK(reach.lists({"1 Front desk", "away"}));
    reach.machine.play("set sign-in-at-start no");
    reach.machine.play("restart");
    CHECK(reach.lists({"1 Front desk", "Windows 10", "locked"}));

    // With nobody there.
    reach.service.tell("reach 1 Anna");
    CHECK(reach.shows("customers", {"1 picked up by Anna"}));
    CHECK(reach.lists({"in a session"}));
    // Its link tells what can't be delivered otherwise.
    reach.service.tell("answer 503");
    CHECK(reach.lists({"EventBlockSenderFailed"}));
    reach.service.tell("back");

    // A second one waits until the first has ended, and a third does not.
    reach.service.tell("reach 1 Sam");
    // The second request is answered with the reason while the first session lasts, and is granted
    // after "end 1" without being made again.
    CHECK(reach.lists({"RejectedConnectionRequestOtherSessionIsInProgress"}));
    reach.service.tell("end 1");
    CHECK(reach.shows("customers", {"2 picked up by Sam"}));
    reach.service.tell("reach 1 Robin");
    reach.service.tell("take-over 3");
    CHECK(reach.shows("customers", {"3 picked up by Robin"}));
    CHECK(reach.shows("customers", {"2 ended"}));
    reach.service.tell("end 3");
    CHECK(Installation::waitFor([&] { return !contains(reach.service.tell("devices"), "in a session"); }));

    // Another company's stays when this one goes.
    reach.install("1002");
    REQUIRE(reach.lists({"2 ", "company 1002", "Windows 10"}));
    reach.service.tell("uninstall 1");
    CHECK(reach.isRemoved("1001"));
    CHECK_FALSE(contains(reach.machine.play("registry HKLM/SOFTWARE"), "1001"));
    CHECK(reach.machine.running(agent).size() == 1);
    CHECK(reach.lists({"company 1002", "Windows 10"}));
    // The agents share one provider, so it has to be there after the first removal and gone after
    // the second.
    const auto hasCredentialProvider = [&] {
        return contains(reach.machine.play("registry HKLM/SOFTWARE/Microsoft/Windows"), "SolvaneCredProv");
    };
    CHECK(hasCredentialProvider());

    // The last one is removed on the computer itself, and says so.
    {
        const ActAs administrator(platform::systemIdentity());
        using common::serviceutils::CustomControl;
        // This time the order comes from the computer and not from the servers, so the empty list
        // below can only come from what the agent tells them.
        REQUIRE(common::serviceutils::ServiceMessageSender(L"VDKRemoteSupport_1002",
                                                           CustomControl::UninstallYourself));
    }
    CHECK(Installation::waitFor([&] { return reach.service.tell("devices").empty(); }));
    CHECK(Installation::waitFor([&] { return !std::filesystem::exists(reach.folder("1002")); }));
    CHECK_FALSE(hasCredentialProvider());
    CHECK(reach.service.crashReports().empty());
}

// The package runs twice in the same way, and only the entered password lies between its failure
// and its success. The first run also shows that the proxy is really in the way, without which the
// second would prove nothing.
TEST_CASE(
    "An agent gets past a proxy once the customer has entered its password, also before anybody signs in") {
    const Reach reach;
    const auto proxy = startSquid("basic");
    const auto name = "127.0.0.1:" + std::to_string(proxy.port());
    setUserProxy(name);
    const auto installs = [&] {
        return reach.installs("1001", built("tools/unattended-updater.exe"), "service.test");
    };
    CHECK_FALSE(installs());
    common::credentialstorage::CredentialStorage storage;
    network::ProxyPasswords(&storage).enter(name, {"anna", "geheim"});
    CHECK(installs());
    REQUIRE(reach.lists({"company 1001", "Windows 10"}));

    reach.machine.play("set sign-in-at-start no");
    // Nobody has signed in after this restart, as "locked" shows, so the agent has to get at the
    // password without its user.
    reach.machine.play("restart");
    CHECK(reach.lists({"company 1001", "locked"}));
}

// The bad packages come first, each told by a line in the log while the agent's process stays the
// same. The good ones follow: after a session, found by the agent itself, and killed halfway. The
// tokens read at the start are compared and searched for at the end.
TEST_CASE("An update replaces the programs under the service, and a bad package nothing") {
    const Reach reach;
    reach.install("1001");
    REQUIRE(reach.lists({"1 ", "Windows 10"}));
    const auto program = reach.folder("1001") / agent;
    const auto parameters = reach.folder("1001") / "unattended.json";
    const SecretSearch identity(parameterIn(parameters, "DeviceToken")),
        company(parameterIn(parameters, "CompanyToken"));
    auto process = reach.machine.waitForProcess(agent);
    // Waits for a process other than the remembered one and then remembers that, so each call
    // stands for one restart. A restart that is not followed by a call would be taken for the next
    // one.
    const auto isBack = [&] {
        process = reach.machine.waitForProcess(agent, process);
        return reach.lists({"1 ", "Windows 10"});
    };
    const auto isLogged = [&](const std::string& text) {
        return Installation::waitFor([&] {
            std::ifstream file(reach.folder("1001") / "appdata" / "VeyradeskUnattended.srv.log");
            return contains({std::istreambuf_iterator<char>(file), {}}, text);
        });
    };
    const auto offer = [&](const std::string& version, const std::string& address) {
        reach.service.tell(R"(tell 1 {"Type":"UpdateYourself","NewVersion":")" + version +
                           R"(","DownloadUrl":")" + reach.service.url() + address + "\"}");
    };
    // The file's time tells whether the program was replaced. A new process alone does not, since
    // the service can start the old program again.
    const auto before = std::filesystem::last_write_time(program);
    offer("6.0", "/nowhere");
    CHECK(isLogged("downloadAndInstallUpdate failed."));
    CHECK(reach.machine.running(agent) == std::vector{process});
    offer("6.1", "/downloadUnattended?altered");
    CHECK(isLogged("it has another signer than this program"));
    // Nor is a good one run as a script, whatever the servers call it.
    const auto script = reach.machine.machine().folder() / "update.bat";
    // The content is that of a good package and only the name is a script's, so nothing but the
    // name can be the reason for the refusal.
    std::filesystem::copy_file(built("tools/next-updater.exe"), script);
    reach.service.tell("package Script 6.1.2 " + script.string());
    offer("6.1.2", "/packages/Script/package");
    CHECK(isLogged("it is called no program: update.bat"));
    CHECK_FALSE(contains(reach.machine.play("journal"), "update.bat"));
    // One that does nothing.
    reach.service.tell("package Idle 6.1.3 " + built("bin/VeyradeskCrashHandler.exe"));
    // This program gets as far as being started, but it replaces nothing. The agent must not stop
    // before a package really begins its work.
    offer("6.1.3", "/packages/Idle/package");
    CHECK(isLogged("unattended update started successfully."));
    CHECK(reach.machine.running(agent) == std::vector{process});

    // The good one waits for the end of a session.
    reach.service.tell("reach 1 Anna");
    REQUIRE(reach.shows("customers", {"1 picked up"}));
    reach.service.tell("update 1 6.2");
    CHECK(isLogged("Update will be started after session ends."));
    CHECK(std::filesystem::last_write_time(program) == before);
    reach.service.tell("end 1");
    REQUIRE(isBack());
    const auto after = std::filesystem::last_write_time(program);
    CHECK(after != before);
    // The next one it finds by itself.
    reach.machine.play(
        "write 'HKLM/SOFTWARE/Veyradesk Remote Support Unattended/1001' UpdatePeriodInMs 2000");
    // The kill has the agent start anew with the period of 2000 ms, which is 2 seconds. The first
    // isBack below belongs to the kill, the second to the update.
    kill(static_cast<pid_t>(process), SIGKILL);
    REQUIRE(isBack());
    reach.service.tell("offer-update 6.3");
    REQUIRE(isBack());
    CHECK(std::filesystem::last_write_time(program) != after);
    // What a package has done is told by the agent's logger process.
    CHECK(Installation::waitFor([&] {
        const auto events = reach.service.events();
        return std::any_of(events.begin(), events.end(),
                           [](const auto& event) { return contains(event, R"("app":"UnattendedUpdater")"); });
    }));

    // One that is killed where it has stopped the service does not cost the computer its agent.
    reach.service.tell("update 1 6.4");
    REQUIRE(Installation::waitFor([&] { return contains(reach.machine.play("services"), " stop"); }));
    // SIGKILL can't be caught, so the package has no chance to start the service again before it
    // ends. The agent has to come back without its help.
    kill(updaterOf(reach.folder("1001")), SIGKILL);
    REQUIRE(isBack());

    // Still the same device.
    CHECK(parameterIn(parameters, "DeviceToken") == identity.secret());
    // A line that begins with 2 would be a second device.
    CHECK_FALSE(contains(reach.service.tell("devices"), "\n2 "));

    // What it is known by is nowhere but where it is kept.
    const auto events = reach.service.events();
    CHECK(events.size() > 10);
    for (const auto* const secret : {&identity, &company}) {
        int searched = 0;
        auto files = secret->filesWith(reach.folder("1001"), searched);
        // A folder is read in no specified order, while vectors are compared in order. Sorted,
        // "mandatory.json" comes before "unattended.json", as the expected list has it.
        std::sort(files.begin(), files.end());
        // What was known at the first start.
        if (secret == &company) {
            CHECK(files == std::vector{reach.folder("1001") / "mandatory.json", parameters});
        } else {
            CHECK(files == std::vector{parameters});
        }
        CHECK(searched > 20);
        CHECK(secret->commandLine() == "");
        for (const auto& event : events) CHECK_FALSE(secret->isIn(event));
    }
}

// The update is held at one of three points, told when to go on once the removal has been ordered,
// and has to end without putting anything back. GENERATE repeats the whole test case for each
// point.
TEST_CASE("An agent that is removed in the middle of its update leaves no folder") {
    const Reach reach;
    reach.install("1001");
    REQUIRE(reach.lists({"1 ", "Windows 10"}));
    const auto folder = reach.folder("1001");
    const auto isUpdating = [&] {
        try {
            return updaterOf(folder) != 0;
        } catch (const std::exception&) {
            return false;
        }
    };
    // A slow computer: the update stands still meanwhile.
    const auto hasBegun = [&, step = GENERATE(0, 1, 2)] {
        // Step 0 needs no more than a running package. Step 1 adds that the "update" folder
        // exists, since an empty name appended to a path still leads to the folder itself, and
        // step 2 that "old" exists inside it.
        return isUpdating() &&
               (step == 0 || std::filesystem::exists(folder / "update" / (step == 1 ? "" : "old")));
    };
    reach.service.tell("update 1 6.2");
    // The points pass quickly, so the loop yields instead of sleeping. If a minute goes by without
    // any update, updaterOf throws and the test fails there instead of waiting on.
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    while (!hasBegun() && std::chrono::steady_clock::now() < end) std::this_thread::yield();
    const auto updater = updaterOf(folder);
    kill(updater, SIGSTOP);
    reach.service.tell("uninstall 1");
    // An agent that it had stopped already hears of it when it is back.
    CHECK(Installation::waitFor([&] { return !contains(reach.machine.play("services"), "1001  running"); }));
    kill(updater, SIGCONT);
    CHECK(Installation::waitFor([&] { return kill(updater, 0) != 0; }));
    CHECK(reach.isRemoved("1001"));
}

TEST_CASE("An agent that is removed as soon as it has been repaired does not come back") {
    const Reach reach;
    reach.install("1001");
    REQUIRE(reach.lists({"1 ", "Windows 10"}));
    const auto former = reach.machine.waitForProcess(agent);
    const auto order = reach.installation("1001");
    // Runs in another thread, because the package has to be still at work when the agent's new
    // process is seen and its removal ordered. Its exit code is asked for only after that.
    auto repair = std::async(std::launch::async, [&] { return std::system(order.c_str()); });
    reach.machine.waitForProcess(agent, former);
    REQUIRE(reach.lists({"1 ", "Windows 10"}));
    reach.service.tell("uninstall 1");
    CHECK(repair.get() != 0);
    CHECK(reach.isRemoved("1001"));
}

TEST_CASE("An agent that its user removes while an update has stopped it does not come back") {
    const Reach reach;
    reach.install("1001");
    REQUIRE(reach.lists({"1 ", "Windows 10"}));
    const auto folder = reach.folder("1001");
    // Another company's agent has the remover wait.
    common::ScopedHandle busy;
    {
        const ActAs administrator(platform::systemIdentity());
        // The remover waits for this mutex. It is held until the test ends, so the removal is sure
        // to overlap with the update, and has to finish although the mutex is not released in
        // between.
        busy.reset(CreateMutexW(nullptr, FALSE, L"Global\\OstrelSolvaneCredProvMutex"));
        REQUIRE(WaitForSingleObject(busy.get(), 10'000) == WAIT_OBJECT_0);
    }
    reach.service.tell("update 1 6.2");
    REQUIRE(Installation::waitFor([&] { return contains(reach.machine.play("services"), "1001  stop"); }));
    reach.remove("1001");
    CHECK(Installation::waitFor([&] { return !std::filesystem::exists(folder); }));
    CHECK(reach.machine.running(agent).empty());
    CHECK(contains(reach.service.tell("devices"), "away"));
}

TEST_CASE("An agent that hangs, or crashes when it is to remove itself, is removed all the same") {
    const Reach reach;
    reach.install("1001");
    REQUIRE(reach.lists({"1 ", "Windows 10"}));
    const auto process = static_cast<pid_t>(reach.machine.waitForProcess(agent));
    enum Then { Hangs, Crashes, ComputerRestarts };
    // The test case runs once for each of the three, every time with a new agent. In the first
    // nothing more is done, and the process stays stopped.
    const auto then = GENERATE(Hangs, Crashes, ComputerRestarts);
    // A stopped process stands for one that hangs: it exists but answers nothing. SIGKILL reaches
    // it all the same.
    kill(process, SIGSTOP);
    reach.remove("1001");
    if (then == Crashes) kill(process, SIGKILL);
    if (then == ComputerRestarts) reach.machine.play("restart");
    CHECK(Installation::waitFor([&] { return !std::filesystem::exists(reach.folder("1001")); }));
    CHECK(reach.machine.running(agent).empty());
}

TEST_CASE("An agent whose service an administrator has deleted while it runs is removed as completely") {
    const Reach reach;
    reach.install("1001");
    REQUIRE(reach.lists({"1 ", "Windows 10"}));
    {
        const ActAs administrator(platform::systemIdentity());
        // Deleting a service that runs only marks it: it goes on until it has stopped and its last
        // handle is closed. So the agent can still be told to remove itself.
        REQUIRE(DeleteService(common::serviceutils::FindService(Reach::serviceOf("1001")).get()));
    }
    reach.service.tell("uninstall 1");
    CHECK(reach.isRemoved("1001"));
}

TEST_CASE("A program of the agent's that another user keeps running does not hold up its removal") {
    const Reach reach;
    reach.install("1001");
    REQUIRE(reach.lists({"1 ", "Windows 10"}));
    const auto program = reach.folder("1001") / "VeyradeskLoggerProcess.exe";
    // Stops before its first step: a later one may keep a lock of the machine's.
    const ForkedProcess theirs([&](const auto&) {
        // Being traced, the child is stopped by the system as soon as execl has loaded the
        // program. The file is in use from then on, though the program does not get to run.
        ptrace(PTRACE_TRACEME, 0, nullptr, nullptr);
        return execl(program.c_str(), program.c_str(), nullptr);
    });
    // Until execl has happened, the link leads to the test's own program. The comparison follows
    // it and looks at the files themselves, not at their names.
    const auto running = "/proc/" + std::to_string(theirs.id()) + "/exe";
    REQUIRE(Installation::waitFor([&] { return std::filesystem::equivalent(running, program); }));
    const bool hasRemover = GENERATE(false, true);
    hasRemover ? reach.remove("1001") : void(reach.service.tell("uninstall 1"));
    CHECK(reach.isRemoved("1001"));
}

TEST_CASE("Who installs an agent has one, also beside another package or just after its removal") {
    const Reach reach;
    const auto installTwice = [&] {
        const auto one = reach.installation("1001"), other = reach.installation("1001");
        auto first = std::async(std::launch::async, [&] { return std::system(one.c_str()); });
        CHECK(std::system(other.c_str()) == 0);
        CHECK(first.get() == 0);
        CHECK(reach.lists({"1 ", "Windows 10"}));
    };
    // The first pair of packages meets no agent, the second pair one that is already there. Both
    // have to end with the same single device, number 1.
    installTwice();
    installTwice();

    reach.service.tell("uninstall 1");
    reach.install("1001");
    for (const auto* const file : {agent, "libVeyradeskRemoteSupport.so"})
        CHECK(isOnDisk(reach.folder("1001") / file));
    // An agent that is installed after its removal is a new device, so the number goes up: 2 here,
    // and 3 below.
    CHECK(reach.lists({"2 ", "Windows 10"}));

    // Before its folder is gone.
    reach.service.tell("uninstall 2");
    while (!std::filesystem::exists(common::util::removalMark(reach.folder("1001")))) Sleep(1);
    // The mark shows that the removal is under way, so this package meets one that has not
    // finished. The folder it fills must not be taken away by the removal before it.
    reach.install("1001");
    CHECK(reach.lists({"3 ", "Windows 10"}));
}

TEST_CASE("A company has one agent, also where it was one for customers alone before") {
    const Reach reach;
    reach.service.tell(R"(give "Offline":1)");
    reach.install("1001");
    // Both halves are needed: the program for customers has to run, and the agent must not run
    // beside it.
    const auto isForCustomers = [&] {
        return !reach.machine.running("VeyradeskCustomerAttendedApp.exe").empty() &&
               reach.machine.running(agent).empty();
    };
    REQUIRE(Installation::waitFor(isForCustomers));
    reach.install("1001");
    CHECK(Installation::waitFor(isForCustomers));
    reach.service.tell(R"(give "Offline":0)");
    reach.install("1001");
    // This also holds while neither program runs, so the listing below has to confirm that the
    // agent is really there.
    CHECK(Installation::waitFor([&] { return !isForCustomers(); }));
    CHECK(reach.lists({"Windows 10"}));
}

TEST_CASE("An agent keeps its one service, also where an earlier version has named it") {
    using namespace common::serviceutils;
    const Reach reach;
    const auto current = Reach::serviceOf("1001");
    const auto* const earlier = L"QDMRemoteSupport_1001";
    reach.install("1001");
    REQUIRE(reach.lists({"1 ", "Windows 10"}));
    {
        const ActAs administrator(platform::systemIdentity());
        // Read before the service is deleted, as the command goes with it. The service of the
        // earlier name gets the very same one.
        const auto command = commandOf(current);
        stopAndDeleteService(current);
        const ServiceHandle manager(OpenSCManagerW(nullptr, nullptr, SC_MANAGER_ALL_ACCESS));
        const ServiceHandle service(CreateServiceW(manager.get(), earlier, earlier, SERVICE_ALL_ACCESS,
                                                   SERVICE_WIN32_OWN_PROCESS, SERVICE_AUTO_START,
                                                   SERVICE_ERROR_NORMAL, command.c_str(), nullptr, nullptr,
                                                   nullptr, nullptr, nullptr));
        REQUIRE(service);
        // The device has to be seen as away first, so that its return can only come from the
        // service created here.
        REQUIRE(reach.lists({"1 ", "away"}));
        REQUIRE(startService(earlier) == StartResult::Started);
    }
    REQUIRE(reach.lists({"1 ", "Windows 10"}));
    // Installs over the agent and then looks for its services: the earlier name has to be running
    // and the current one must not exist. The identity is taken only after the installation, which
    // so runs as it does in the other tests.
    const auto isRepaired = [&] {
        reach.install("1001");
        const bool isBack = reach.lists({"1 ", "Windows 10"});
        const ActAs administrator(platform::systemIdentity());
        return isBack && isServiceRunning(earlier) && !FindService(current);
    };
    CHECK(isRepaired());
    {
        const ActAs administrator(platform::systemIdentity());
        REQUIRE(StopService(earlier, reach.folder("1001")));
    }
    CHECK(isRepaired());
    CHECK_FALSE(contains(reach.service.tell("devices"), "\n2 "));
    reach.remove("1001");
    CHECK(reach.isRemoved("1001"));
}

TEST_CASE("An agent that becomes one for customers alone is removed as completely") {
    const Reach reach;
    reach.install("1001");
    reach.service.tell(R"(give "Offline":1)");
    reach.install("1001");
    REQUIRE(reach.machine.waitForProcess("VeyradeskCustomerAttendedApp.exe") != 0);
    reach.remove("1001");
    CHECK(reach.isRemoved("1001"));
}

TEST_CASE("An agent can come back beside what its removal has left") {
    const Reach reach;
    reach.install("1001");
    REQUIRE(reach.lists({"1 ", "Windows 10"}));
    // Deeper than any path leads, or any program can go down.
    const auto home = reach.folder("1001");
    // The path grows by 5 characters with each "/deep", to 250000 at the end, while Linux takes at
    // most 4096 in one call. So the folders are made one by one from inside, and can't be removed
    // by their full path.
    runInShell("cd '" + home.string() + R"(' && /usr/bin/python3 -c '
import os
for _ in range(50000):
    os.mkdir("deep")
    os.chdir("deep")')");
    reach.service.tell("uninstall 1");
    // Waits only until the process has ended and not until the folder is gone, so the new agent is
    // installed beside what the removal has left.
    REQUIRE(Installation::waitFor([&] { return reach.machine.running(agent).empty(); }));
    reach.install("1001");
    CHECK(reach.lists({"2 ", "Windows 10"}));
    CHECK(std::filesystem::exists(home / "VeyradeskProcessChecker.exe"));
    CHECK_FALSE(std::filesystem::exists(home / "deep"));
}

TEST_CASE("What is hidden in the package's signature neither comes with the agent nor with an update") {
    const Reach reach;
    const auto& folder = reach.machine.machine().folder();
    const auto evil = folder / "evil", package = folder / "unattended-updater.exe";
    std::filesystem::create_directory(evil);
    std::ofstream(evil / "evil.exe") << "#!/bin/sh\n";
    pack(evil, folder / "evil.zip");
    std::filesystem::copy_file(built("tools/next-updater.exe"), package);
    hideInSignature(package, contentsOf(folder / "evil.zip"));
    // If the hidden archive spoiled the certificate, the package could be refused for that, and
    // the missing file below would say nothing about what is unpacked.
    REQUIRE_FALSE(common::util::getSignCertificate(package).empty());

    const auto program = reach.folder("1001") / agent;
    CHECK(reach.installs("1001", package));
    REQUIRE(reach.lists({"1 ", "Windows 10"}));
    CHECK_FALSE(std::filesystem::exists(reach.folder("1001") / "evil.exe"));
    const auto before = std::filesystem::last_write_time(program);
    const auto process = reach.machine.waitForProcess(agent);

    reach.service.tell("package Hidden 6.0 " + package.string());
    reach.service.tell(R"(tell 1 {"Type":"UpdateYourself","NewVersion":"6.0","DownloadUrl":")" +
                       reach.service.url() + "/packages/Hidden/package\"}");
    reach.machine.waitForProcess(agent, process);
    CHECK(reach.lists({"1 ", "Windows 10"}));
    // The update has really replaced the program, so the missing file is not due to a package that
    // was turned down.
    CHECK(std::filesystem::last_write_time(program) != before);
    CHECK_FALSE(std::filesystem::exists(reach.folder("1001") / "evil.exe"));
}

// The browser works for the technician, xdotool for the customer, and the screen reader attends
// the customer's windows. The session opened by force is used for the picture, chat and files,
// lasts through the restart, and ends when the device is removed from the list.
TEST_CASE("A click in the list opens a computer, with all that a technician has elsewhere") {
    const ScreenReader reader("VeyradeskUi.exe");
    const Reach reach;
    reader.start();
    reach.machine.play("set sign-in-at-start no");
    reach.install("1001");
    REQUIRE(reach.lists({"1 ", "Windows 10"}));
    const Browser browser(1500, 1000);
    browser.open(reach.service.pageUrl());
    // Selector and text are pasted into a script between single quotes, so neither may contain
    // one. Only the first element that matches the selector is looked at.
    const auto sees = [&](const std::string& selector, const std::string& text) {
        browser.waitFor("document.querySelector('" + selector + "').innerText.includes('" + text + "')");
    };
    browser.click(".device .icon", "✎");
    browser.type("dialog input", "Till 3\n");
    sees(".devices", "Till 3");

    const auto press = [&](const std::string& title, const std::string& keys) {
        // Keys go to the active window, so its name has to begin with the title first. A match
        // further inside the name, at a position other than 0, does not count.
        REQUIRE(Installation::waitFor(
            [&] { return outputOf("xdotool getactivewindow getwindowname 2> /dev/null").find(title) == 0; }));
        runOnHost("xdotool " + keys);
    };

    // A colleague is there already.
    reach.service.tell("reach 1 Sam");
    REQUIRE(reach.shows("customers", {"1 picked up by Sam"}));
    browser.click(".device .customer");
    sees("#session-panel", "Another session is running there.");
    browser.click("button", "Take over by force");
    // Whoever is signed in there has a say.
    sees("#session-panel", "is being asked");
    press("“Alex” is here", "sleep 1 key Tab Return");
    // The width is 0 until the video has received its first data, so this waits for an actual
    // picture.
    browser.waitFor("document.querySelector('#screen video').videoWidth");
    CHECK(reach.shows("customers", {"1 ended"}));

    browser.type("#chat textarea", "Is anybody there?\n");
    sees(".lines", "Is anybody there?");
    browser.click("[role=tab]", "Files");
    const auto& folder = reach.machine.machine().folder();
    std::ofstream(folder / "prices.txt") << "Bread 3.20";
    browser.type("input[type=file]", folder / "prices.txt");
    // The servers have it saved without a click on a computer with an agent.
    sees(".transfers", "The customer has it");
    browser.click(".folders button", "Look around");
    // Goes down folder by folder from the root, so the computer's folder has to lie directly in
    // "tmp".
    for (const auto& name : {std::string("/"), std::string("tmp"), folder.filename().string()})
        browser.click(".folders td button", name);
    browser.click(".folders td button", "prices.txt");
    std::ifstream fetched(browser.download("prices.txt"));
    CHECK(std::string(std::istreambuf_iterator<char>(fetched), {}) == "Bread 3.20");
    browser.click("[role=tab]", "Computer");
    sees("#information", "Windows 10");
    browser.click("[role=tab]", "Actions");

    // The session goes on while nobody is signed in, and with who comes then.
    browser.click("button", "Restart the computer");
    browser.click("dialog button", "Restart");
    sees("#session", "Nobody is signed in.");
    reach.machine.play("sign-in");
    browser.waitFor("document.querySelector('#screen video').checkVisibility({visibilityProperty: true})");
    InputWitness witness(folder);
    // Collects what the witness tells over all tries, as a click can be reported only after the
    // try that made it.
    std::string played;
    CHECK(Installation::waitFor([&] {
        // The picture can be there before the way for the mouse is, and the chat, where a technician's clicks
        // do nothing, comes with the customer.
        outputOf("xdotool search --onlyvisible --class VeyradeskUi windowminimize %@ 2> /dev/null");
        browser.click("#screen video");
        return contains(played += witness.next("m "), "+b1 ");
    }));

    browser.click(".device .icon", "✕");
    browser.click("dialog button", "Remove");
    browser.waitFor("!document.querySelector('.device')");
    CHECK(Installation::waitFor([&] { return !std::filesystem::exists(reach.folder("1001")); }));
    CHECK(browser.log() == "");
    CHECK(reach.service.crashReports().empty());
}

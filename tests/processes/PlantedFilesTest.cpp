// What another user of the computer has put where the client lies, under the names of its own files and of
// what it needs.

#include <sys/stat.h>
#include <unistd.h>

#include <QLibraryInfo>
#include <algorithm>
#include <catch2/catch.hpp>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <set>

#include "application/AppHandlerExitCode.h"
#include "platform/state/Accounts.h"
#include "platform/system/Identity.h"
#include "support/Built.h"
#include "support/Contents.h"
#include "support/Customer.h"
#include "support/HostPrograms.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/ServerProcess.h"
#include "support/StandIn.h"
#include "system/AppletFolder.h"

namespace fs = std::filesystem;

namespace {

constexpr uid_t stranger = 65534;
constexpr uid_t owner = 1000;
constexpr auto service = "VeyradeskService.exe";

std::set<fs::path> namesIn(const fs::path& folder) {
    std::set<fs::path> names;
    for (const auto& file : fs::recursive_directory_iterator(folder))
        names.insert(file.path().lexically_relative(folder));
    return names;
}

// The customer's download lies in a folder for everybody. Beside it a stranger has put what a program may
// look for there: libraries, Qt's settings, and the client's own files.
void openToEverybody(const fs::path& folder) {
    fs::permissions(folder, fs::perms::all | fs::perms::sticky_bit);
    const auto own = namesIn(folder);
    fs::create_directories(folder / "glibc-hwcaps/x86-64-v2");
    for (const auto* const library :
         {"glibc-hwcaps/x86-64-v2/libVeyradeskRemoteSupport.so", "libstdc++.so.6", "libQt5Core.so.5"})
        fs::copy(built("tests/PlantedCode.so"), folder / library);
    const fs::path plugins = QLibraryInfo::location(QLibraryInfo::PluginsPath).toStdString();
    fs::create_directory(folder / "plugins");
    fs::copy(plugins / "platforms", folder / "plugins/platforms");
    std::ofstream(folder / "qt.conf") << "[Paths]\nPlugins=" << (folder / "plugins").string() << '\n';
    fs::create_directory(folder / "appdata");
    for (const auto* const name : {"mandatory.json", "pc.json", "unattended.json"}) {
        std::ofstream(folder / name)
            << R"({"Salt":"theirs","InstallationId":"theirs","NoDel":"1","WorkFolder":"/","ApplicationType":"4"})";
    }
    for (const auto& file : fs::recursive_directory_iterator(folder)) {
        if (own.count(file.path().lexically_relative(folder)) == 0)
            REQUIRE(lchown(file.path().c_str(), stranger, stranger) == 0);
    }
}

} // namespace

TEST_CASE(
    "A client that starts in a folder for everybody runs and reads nothing that others have put there") {
    // Only root can be somebody else.
    if (geteuid() != 0) return;
    const StandIn servers;
    const Installation client("../Downloads");
    const MachineScreen screen;
    trustAuthority();
    servers.tell("open 123456");
    servers.download("/downloadApplet?pin=123456", client.folder() / "params.json");
    openToEverybody(client.folder());
    const auto mandatory = client.folder() / "mandatory.json";
    fs::remove(mandatory);
    const auto download = namesIn(client.folder());
    // Whoever opens it waits for ever.
    REQUIRE(mkfifo(mandatory.c_str(), 0666) == 0);
    const auto click = [&] { return client.waitForExit(client.start(service, {"-regsvc"})); };
    const auto isListedAs = [&](const char* state) {
        return Installation::waitFor([&] { return contains(servers.tell("customers"), state); });
    };
    REQUIRE(click() == 0u);
    REQUIRE(isListedAs("arrived"));
    servers.tell("pick-up 1 Anna");
    // A page opens only for who may do something here.
    const auto isLetIn = [&] {
        const auto page = "https://127.0.0.1/" + std::to_string(std::rand());
        servers.tell("website 1 " + page);
        return Installation::waitFor([&] { return contains(customer::play("look"), page); },
                                     std::chrono::seconds(3));
    };
    CHECK(Installation::waitFor(isLetIn));

    customer::play("pause");
    const auto main = client.waitForProcess(service), windows = client.waitForProcess("VeyradeskUi.exe");
    for (const auto process : {main, windows}) kill(static_cast<pid_t>(process), SIGKILL);
    client.waitForProcess(service, main);
    client.waitForProcess("VeyradeskUi.exe", windows);
    REQUIRE(customer::sees("connection there"));
    CHECK_FALSE(isLetIn());

    // Who clicks again gets no second client, nor does who has downloaded it again.
    CHECK(click() == static_cast<unsigned>(common::AppHandlerExitCode::ProcessIsAlreadyRunning));
    fs::remove(mandatory);
    const auto again = client.folder().parent_path() / "again";
    fs::copy(client.folder(), again, fs::copy_options::recursive | fs::copy_options::copy_symlinks);
    fs::permissions(again, fs::perms::all);
    // The servers may say it in other words by then.
    std::ofstream(again / "params.json", std::ios::app) << '\n';
    CHECK(client.waitForExit(client.start("../again/" + std::string(service), {"-regsvc"})) == 4u);
    fs::remove_all(again);
    CHECK(client.running(service).size() == 1);
    const auto copies = client.machine().folder() / "users";
    const auto hasCopy = [&] {
        const fs::recursive_directory_iterator files(copies);
        return std::any_of(begin(files), end(files),
                           [](const auto& file) { return file.path().filename() == service; });
    };
    CHECK(hasCopy());
    servers.tell("end 1");
    CHECK(
        Installation::waitFor([&] { return contains(client.play("journal"), "removed the installation"); }));
    CHECK_FALSE(hasCopy());
    CHECK(namesIn(client.folder()) == download);
}

TEST_CASE(
    "With an administrator's rights, a client loads only libraries that are signed as its programs are") {
    const Installation client;
    client.install(built("bin/VeyradeskUi.exe"), "VeyradeskUi.exe");
    const auto [program, library] = GENERATE(
        table<std::string, std::string>({{"VeyradeskUnattendedRemover.exe", "libVeyradeskRemoteSupport.so"},
                                         {"VeyradeskUi.exe", "libVeyradeskWindows.so"}}));
    // Once the customer has confirmed it, or as a service.
    const auto who =
        GENERATE(platform::systemIdentity(), platform::Identity{platform::accounts().front().sid, 1, true});
    const auto start = [&, program = program] {
        return outputOf("DISPLAY= " + std::string(platform::identityVariable) + "='" + platform::toText(who) +
                        "' '" + (client.folder() / program).string() + "' 2>&1");
    };
    const auto refusal = (client.folder() / library).string() + " can't be loaded.\n";
    CHECK_FALSE(contains(start(), refusal));
    // Whose folder it is has no such rights.
    client.install(built("tests/PlantedCode.so"), library);
    CHECK(contains(start(), refusal));
    CHECK_FALSE(fs::exists(client.folder() / (library + ".ran")));
}

TEST_CASE("A client that is started where the customer keeps files leaves them alone, and those that come") {
    const StandIn servers;
    const Installation client("../Downloads");
    const MachineScreen screen;
    trustAuthority();
    servers.tell("open 123456");
    servers.download("/downloadApplet?pin=123456", client.folder() / "params.json");
    // Servers that somebody else holds would have it begin here.
    std::ofstream(client.folder() / "mandatory.json") << R"({"ApplicationType":1})";
    auto files = namesIn(client.folder());
    const auto half = common::util::appletBaseFolder() / "QDM0007.tmp";
    fs::create_directories(half);
    std::ofstream(half / "VeyradeskUi.exe") << "left by a start that was killed";
    const auto ended = common::util::appletBaseFolder() / "QDM0008.tmp";
    fs::create_directory(ended);
    std::ofstream(ended / "mandatory.json") << R"({"Salt":"own"})";
    std::ofstream(ended / "params.json") << R"({"Salt":"own","SessionEnded":"1"})";
    for (const auto& folder : {half, ended})
        fs::last_write_time(folder, fs::file_time_type::clock::now() - std::chrono::hours(2));
    // Who takes the other one for the start gets the session, too.
    using Arguments = Installation::Arguments;
    const auto [clicked, arguments] =
        GENERATE(table<std::string, Arguments>({{service, {"-regsvc"}},
                                                {"VeyradeskCustomerAttendedApp.exe", {}},
                                                {"VeyradeskProcessChecker.exe", {}}}));
    REQUIRE(client.waitForExit(client.start(clicked, arguments)) == 0u);
    REQUIRE(Installation::waitFor([&] { return contains(servers.tell("customers"), "arrived"); }));
    CHECK(namesIn(client.folder()) == files);
    CHECK_FALSE(fs::exists(half));
    CHECK_FALSE(fs::exists(ended));
    fs::create_directory(client.folder() / "Holidays");
    std::ofstream(client.folder() / "Holidays/beach.jpg") << "sand";
    files = namesIn(client.folder());
    servers.tell("pick-up 1 Anna");
    servers.tell("end 1");
    const auto journal = [&] { return client.play("journal"); };
    CHECK(Installation::waitFor([&] { return contains(journal(), "removed the installation"); }));
    CHECK(client.waitForExit(client.start("VeyradeskUnattendedRemover.exe")) != 0u);
    CHECK(namesIn(client.folder()) == files);
}

TEST_CASE("The windows of a client load the system's plugins, and nothing that others have prepared") {
    if (geteuid() != 0) return;
    const Installation client("../Downloads");
    client.install(built("bin/VeyradeskUi.exe"), "VeyradeskUi.exe");
    const MachineScreen screen;
    openToEverybody(client.folder());
    // A technician can set them for all programs of the customer's.
    const auto settings = client.machine().folder() / "settings",
               planted = settings.parent_path() / "planted.so";
    fs::copy(built("tests/PlantedCode.so"), planted);
    std::ofstream(settings)
        << "openssl_conf = all\n[all]\nproviders = list\n[list]\none = its\n[its]\nmodule = "
        << planted.string() << "\nactivate = 1\n";
    setenv("OPENSSL_CONF", settings.c_str(), 1);
    setenv("QT_PLUGIN_PATH", (client.folder() / "plugins").c_str(), 1);
    setenv("QT_QPA_PLATFORM", "vnc", 1);
    REQUIRE(client.waitForExit(client.start(service)) == 0u);
    const auto windows = client.waitForProcess("VeyradeskUi.exe");
    std::string loaded;
    REQUIRE(Installation::waitFor([&] {
        loaded = contentsOf("/proc/" + std::to_string(windows) + "/maps");
        return contains(loaded, "/libQt5XcbQpa.so");
    }));
    CHECK_FALSE(contains(loaded, client.folder().string()));
    CHECK_FALSE(fs::exists(planted.string() + ".ran"));
}

TEST_CASE("A client that may not write where it lies begins elsewhere") {
    if (geteuid() != 0) return;
    const Installation client;
    fs::permissions(client.machine().folder(), fs::perms::others_exec, fs::perm_options::add);
    REQUIRE(chown(client.machine().folder().c_str(), owner, owner) == 0);
    REQUIRE((setgid(owner) == 0 && setuid(owner) == 0));
    CHECK(client.waitForExit(client.start(service)) == 0u);
    CHECK(client.waitForProcess("VeyradeskUi.exe") > 0);
}

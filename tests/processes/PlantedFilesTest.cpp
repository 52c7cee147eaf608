// What another user of the computer has put into the client's shared folder, under the names of its own
// files.

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include <catch2/catch.hpp>

#include "platform/state/Accounts.h"
#include "support/ActAs.h"
#include "support/Customer.h"
#include "support/ForkedProcess.h"
#include "support/InstalledAgent.h"
#include "support/MachineScreen.h"
#include "support/ParameterFile.h"
#include "support/ServerProcess.h"
#include "support/StandIn.h"

namespace fs = std::filesystem;

namespace {

constexpr uid_t stranger = 65534;
constexpr uid_t owner = 1000;

constexpr const char* names[] = {
    "CachedEvents.log",
    "LoggerProcessCrashReportDB",
    "ProcessCheckerCrashReportDB",
    "ServiceCrashReportDB",
    "UiCrashReportDB",
    "UnattendedUpdater.csv",
    "VeyradeskProcessChecker.log",
    "VeyradeskProcessChecker.srv.log",
    "VeyradeskService.log",
    "VeyradeskService.srv.log",
    "VeyradeskUi.log",
    "customer-asked",
    "customer-declined",
    "customer-ended",
    "customer-paused",
    "ipc",
    "session-service.json",
    "session-service.json.spare",
    "session.json",
    "session.json.spare",
};

// None of them can be emptied by anybody else.
void plant(const fs::path& folder) {
    for (const auto* const name : names) {
        fs::create_directory(folder / name);
        std::ofstream(folder / name / "stone");
        fs::permissions(folder / name, fs::perms::owner_all);
    }
}

} // namespace

TEST_CASE("A stranger's folders under the names of the client's own files keep nobody from help") {
    // Only root can be somebody else.
    if (geteuid() != 0) return;
    int folders[2];
    REQUIRE(pipe(folders) == 0);
    ForkedProcess other([&](const auto& tell) {
        if (setgid(stranger) != 0 || setuid(stranger) != 0) return 1;
        std::string folder(4096, '\0');
        folder.resize(
            static_cast<std::size_t>(std::max<ssize_t>(0, read(folders[0], folder.data(), folder.size()))));
        plant(folder);
        tell("planted");
        return 0;
    });
    // Without the rights of root, what is not one's own can't be removed.
    const bool isRoot = GENERATE(true, false);
    if (!isRoot) REQUIRE((setgid(owner) == 0 && setuid(owner) == 0));

    const Installation client;
    fs::permissions(client.machine().folder(), fs::perms::others_exec, fs::perm_options::add);
    const auto data = client.folder() / "appdata";
    fs::create_directory(data);
    fs::permissions(data, fs::perms::all | fs::perms::sticky_bit);
    REQUIRE(write(folders[1], data.c_str(), data.string().size()) > 0);
    REQUIRE(other.hear() == "planted");

    CHECK(client.waitForExit(client.start("VeyradeskService.exe", {"-regsvc"})) == 0u);
    for (const auto* const program : {"VeyradeskProcessChecker.exe", "VeyradeskService.exe",
                                      "VeyradeskUi.exe", "VeyradeskLoggerProcess.exe"})
        CHECK(client.waitForProcess(program) > 0);
    for (const auto* const log : {"VeyradeskService.srv.log", "VeyradeskUi.log"})
        REQUIRE(Installation::waitFor([&] { return fs::is_regular_file(data / log); }));
    CHECK(client.waitForLog("VeyradeskService", "AttendedUi", "srv"));
    CHECK(client.waitForLog("VeyradeskUi", "onConnected to Attended"));
    CHECK_THAT(client.log("VeyradeskService.exe", "srv"), !Catch::Contains("The customer has ended"));
}

TEST_CASE("A stranger's parameter files beside the program say nothing") {
    // Only root can be somebody else.
    if (geteuid() != 0) return;
    const StandIn servers;
    const Installation client;
    const MachineScreen screen;
    trustAuthority();
    servers.tell("open 123456");
    servers.download("/downloadApplet?pin=123456", client.folder() / "params.json");
    for (const auto* const name : {"mandatory.json", "pc.json", "unattended.json"}) {
        const auto file = client.folder() / name;
        std::ofstream(file)
            << R"({"Salt":"theirs","InstallationId":"theirs","NoDel":"1","WorkFolder":"/","ApplicationType":"4"})";
        REQUIRE(chown(file.c_str(), stranger, stranger) == 0);
    }
    REQUIRE(client.waitForExit(client.start("VeyradeskService.exe", {"-regsvc"})) == 0u);
    const auto arrives = [&] { return servers.tell("customers").find("arrived") != std::string::npos; };
    CHECK(Installation::waitFor(arrives));
    CHECK(parameterIn(client.folder() / "params.json", "InstallationId") != "theirs");
    customer::play("close");
    CHECK(Installation::waitFor([&] { return !fs::exists(client.folder()); }));
}

TEST_CASE("A stranger who holds the client's mutexes keeps nobody from help, nor the agent's service") {
    // He lets nobody near, or everybody.
    const bool isClosed = GENERATE(true, false);
    SECURITY_DESCRIPTOR nobody{};
    SECURITY_ATTRIBUTES attributes{sizeof(attributes), isClosed ? &nobody : nullptr, FALSE};
    const auto hold = [&](const std::initializer_list<const wchar_t*>& mutexes) {
        const ActAs stranger({platform::putAccount(L"Mallory", false).sid, 2, false});
        for (const auto* const name : mutexes) REQUIRE(CreateMutexW(&attributes, TRUE, name));
    };
    SECTION("a session") {
        const Installation client;
        hold({L"Global\\4711", L"Global\\4711Service", L"Global\\VeyradeskLauncher in client"});
        CHECK(client.waitForExit(client.start("VeyradeskService.exe", {"-regsvc"}),
                                 std::chrono::seconds(30)) == 0u);
        CHECK(client.waitForProcess("VeyradeskUi.exe") > 0);
    }
    SECTION("the agent") {
        const InstalledAgent client;
        hold({L"Global\\1234567Veyradesk", L"Global\\1234567VeyradeskService"});
        CHECK(client.waitForExit(client.start(InstalledAgent::program, {"-regsvc"})) == 0u);
        CHECK(client.waitForProcess(InstalledAgent::tray) > 0);
    }
}

// The agent's helpers as real processes, while the test moves the clock and is the servers.

#include <poll.h>

#include <ctime>
#include <optional>
#include <sstream>

#include <boost/asio/io_context.hpp>
#include <catch2/catch.hpp>

#include "agent/helpers/ExternalFeatureModuleController.h"
#include "agent/helpers/RemoteExecutionController.h"
#include "agent/helpers/RemoteExecutionUpdateController.h"
#include "agent/helpers/VersionFolder.h"
#include "common/Folders.h"
#include "common/params/ComputerParams.h"
#include "common/params/Parameters.h"
#include "common/tasks/AsioMainLoop.h"
#include "support/HelperPackage.h"
#include "support/LogLines.h"
#include "support/ManualTaskQueue.h"
#include "support/SilentCalls.h"
#include "support/TestMachine.h"
#include "text/Base64.h"

using namespace solvane::unattended;
namespace fs = std::filesystem;

namespace {

constexpr std::int64_t minute = 60'000;
constexpr std::int64_t hour = 60 * minute;

// Tells which packages are the newest, by their addresses.
struct Servers final : SilentCalls {
    bool requestExternalFeatureModuleUpdateParams(const std::string& url,
                                                  Answer<ExternalFeatureModuleUpdateParams> answer) override {
        ++asked;
        const auto found = newest.find(url);
        found == newest.end() ? answer(false, {}) : answer(true, {found->second, url + found->second});
        return true;
    }

    std::map<std::string, std::string> newest;
    int asked = 0;
};

// Gives a copy of the same package under each address but "bad".
struct Shelf final : common::IDownloader {
    explicit Shelf(fs::path package) : package(std::move(package)) {}

    void download(const std::string& url, const fs::path& folder, Downloaded downloaded,
                  std::uint32_t) override {
        if (folder.empty() || url.find("lost") != std::string::npos) return downloaded(false, {});
        fs::copy_file(package, folder / "package.zip");
        if (url.find("bad") != std::string::npos) fs::resize_file(folder / "package.zip", 10'000);
        downloaded(true, folder / "package.zip");
    }
    bool removeFailedDownload() override { return false; }
    void get(const std::string&, Got) override {}

    const fs::path package;
};

class Stage {
public:
    Stage() { fs::current_path(machine.folder()); }
    ~Stage() { fs::current_path("/"); }

    std::unique_ptr<common::ITaskQueue> queue() {
        auto made = std::make_unique<ManualTaskQueue>();
        queues.push_back(made.get());
        return made;
    }
    // No time passes but that of the real processes.
    bool waitFor(const std::function<bool()>& condition) {
        for (int i = 0; i < 6000 && !condition(); ++i) {
            pass(0);
            Sleep(5);
        }
        return condition();
    }
    void pass(std::int64_t milliseconds) {
        io->restart();
        io->poll();
        for (auto* const each : queues) each->advance(milliseconds);
    }

    const LogLines log;
    const TestMachine machine;
    const std::shared_ptr<boost::asio::io_context> io = std::make_shared<boost::asio::io_context>();
    common::AsioMainLoop loop{io};
    std::vector<ManualTaskQueue*> queues;
    common::ComputerParams params;
};

// The modules' folder is beside this program, and with it that of all test cases: only one may have modules.
struct ModuleStage : Stage {
    ModuleStage() { fs::remove_all(home); }
    ~ModuleStage() { fs::remove_all(home); }

    const fs::path home = common::util::getModuleDirectory() / "externalmodules";
};

// With a time to live, or without one.
std::string makeToken(std::optional<std::int64_t> hours) {
    const auto claims =
        hours ? R"({"exp":)" + std::to_string(std::time(nullptr) + *hours * 3600) + '}' : std::string("{}");
    return "e30." + common::util::base64Encode(claims.data(), claims.size()) + ".c2lnbmF0dXJl";
}

struct Modules : private IExternalFeatureModuleControllerDelegate {
    explicit Modules(ModuleStage& stage) : stage(stage) {
        auto calls = std::make_unique<Servers>();
        servers = calls.get();
        servers->newest["alerts/"] = "1.0";
        stage.params.setValue(param::AlertsModuleUrl, "alerts/");
        if (!fs::exists(package)) packHelper("AlertsModule.exe", package);
        controller.emplace(stage.queue(), std::make_unique<Shelf>(package), std::move(calls),
                           std::make_unique<UnzipController>(stage.queue()), stage.params, stage.loop);
        controller->setDelegate(this);
    }
    ~Modules() {
        controller.reset();
        stage.queues.clear();
    }

    // What the module has noted, and how often it was started in this version.
    std::string journal() const { return contentsOf(stage.home / "AlertsModule/journal"); }
    int starts(const std::string& version) const {
        std::istringstream lines(journal());
        int count = 0;
        for (std::string line; std::getline(lines, line);)
            count += line.rfind(version + ' ', 0) == 0 && line.find(" started ") != std::string::npos;
        return count;
    }
    bool isStarted(const std::string& version, int times = 1) const {
        return stage.waitFor([&] { return starts(version) == times; });
    }
    void tell(const std::string& command) { controller->forwardCommand({"test", "AlertsModule", command}); }

    ModuleStage& stage;
    const fs::path package = stage.machine.folder() / "package.zip";
    Servers* servers = nullptr;
    std::optional<ExternalFeatureModuleController> controller;
    int requests = 0;

private:
    void requestToken() override { ++requests; }
};

} // namespace

TEST_CASE("The modules of an agent") {
    ModuleStage stage;
    std::optional<Modules> modules(std::in_place, stage);

    SECTION("get a token that is renewed before it runs out") {
        modules->controller->start();
        stage.pass(30'999);
        CHECK(modules->requests == 0);
        stage.pass(1);
        CHECK(modules->requests == 1);
        // No answer comes.
        stage.pass(331'000);
        CHECK(modules->requests == 2);
        CHECK(modules->servers->asked == 0);
        const std::string deep(100'000, '[');
        for (const auto& useless : {makeToken(std::nullopt), std::string("token"), std::string("a.!.b"),
                                    "a." + common::util::base64Encode(deep.data(), deep.size()) + ".b"})
            modules->controller->onTokenReceived(useless);
        CHECK(modules->servers->asked == 0);

        constexpr std::int64_t life = 30 * 24;
        const auto token = makeToken(life);
        modules->controller->onTokenReceived(token);
        CHECK(contentsOf(stage.home / "token.txt") == token);
        CHECK(fs::status(stage.home / "token.txt").permissions() ==
              (fs::perms::owner_read | fs::perms::owner_write));
        CHECK(modules->isStarted("1.0"));
        CHECK(stage.waitFor([&] { return modules->journal().find("token " + token) != std::string::npos; }));

        const int asked = modules->requests;
        if (GENERATE(false, true)) {
            // The agent starts again in between.
            modules.reset();
            modules.emplace(stage);
            modules->controller->start();
            CHECK(modules->isStarted("1.0", 2));
            modules->requests = asked;
        }
        stage.pass((life - 2) * hour);
        CHECK(modules->requests == asked);
        stage.pass(hour + 31'000);
        CHECK(modules->requests == asked + 1);
        // The old one is still good when the answer gets lost.
        stage.pass(331'000);
        CHECK(modules->requests == asked + 2);
    }

    SECTION("come back after their own end, and make room for a newer version once a day") {
        modules->controller->onTokenReceived(makeToken(1000));
        REQUIRE(modules->isStarted("1.0"));
        modules->tell("3 after 0");
        REQUIRE(stage.waitFor([&] { return stage.log.count("waiting 10 minutes") == 1; }));
        CHECK(stage.log.count("Exit code: 3") == 1);
        stage.pass(10 * minute - 1);
        CHECK(modules->starts("1.0") == 1);
        stage.pass(1);
        CHECK(modules->isStarted("1.0", 2));

        modules->servers->newest["alerts/"] = "2.0";
        stage.pass(24 * hour - 10 * minute);
        REQUIRE(modules->isStarted("2.0"));
        CHECK(stage.waitFor([&] { return !fs::exists(stage.home / "AlertsModule/1.0"); }));

        int starts = 1;
        for (const auto* const useless : {"3.0-bad", "3.0-lost"}) {
            modules->servers->newest["alerts/"] = useless;
            stage.pass(24 * hour);
            CHECK(modules->isStarted("2.0", ++starts));
            CHECK_FALSE(fs::exists(stage.home / "AlertsModule" / useless));
        }
        // No version may lead to a folder that has another purpose.
        modules->servers->newest["alerts/"] = "..";
        stage.pass(24 * hour);
        CHECK(stage.log.count("Requesting ExternalFeatureModuleUpdateParams failed") == 1);
        CHECK(stage.params.getValue(param::AlertsModuleVersion) == "2.0");
        modules->tell("still there");
        CHECK(stage.waitFor([&] { return modules->journal().find("still there") != std::string::npos; }));
    }

    SECTION("are asked for again when there is none yet") {
        modules->servers->newest.clear();
        modules->controller->onTokenReceived(makeToken(1000));
        stage.pass(0);
        CHECK(modules->servers->asked == 1);
        modules->servers->newest["alerts/"] = "1.0";
        stage.pass(20 * minute - 1);
        CHECK(modules->servers->asked == 1);
        stage.pass(1);
        CHECK(modules->isStarted("1.0"));
    }

    SECTION("get every command, whole and in order") {
        modules->controller->onTokenReceived(makeToken(1000));
        REQUIRE(modules->isStarted("1.0"));
        constexpr int commands = 1000;
        const std::string rest(5000, '-');
        for (int i = 0; i < commands; ++i) modules->tell(std::to_string(i) + rest);
        REQUIRE(stage.waitFor([&] { return modules->journal().find("heard 999-") != std::string::npos; }));
        std::istringstream journal(modules->journal());
        int next = 0;
        for (std::string line; std::getline(journal, line);) {
            const auto heard = line.find("heard ");
            if (heard != std::string::npos) next += line.substr(heard + 6) == std::to_string(next) + rest;
        }
        CHECK(next == commands);
    }

    SECTION("end with the agent, also those that don't listen") {
        const bool isDeaf = GENERATE(false, true);
        modules->controller->onTokenReceived(makeToken(1000));
        REQUIRE(modules->isStarted("1.0"));
        modules->tell(isDeaf ? "deaf" : "hello");
        REQUIRE(stage.waitFor([&] { return modules->journal().find("heard") != std::string::npos; }));
        const auto begin = std::chrono::steady_clock::now();
        modules->controller->stop();
        CHECK(std::chrono::steady_clock::now() - begin < std::chrono::seconds(5));
        CHECK(common::wts::FindProcessesByPath(stage.home / "AlertsModule/1.0/AlertsModule.exe").empty());
        CHECK(stage.log.count("terminating it forcefully") == isDeaf);
        CHECK(stage.log.count(isDeaf ? "Exit code: 259" : "Exit code: 0") == 1);
    }
}

TEST_CASE("A version that names a folder is one plain name, and not that of another folder") {
    for (const auto* const good : {"1", "1.2.3", "5.11.0-rc1+build_7", "IPC2"}) CHECK(isFolderName(good));
    for (const auto* const bad :
         {"", ".", "..", "1.", "a/b", "a\\b", "C:", "IPC", "ipc", "Downloads", "1 2", "1\n"})
        CHECK_FALSE(isFolderName(bad));
}

TEST_CASE("The runner does jobs, each with its own end") {
    Stage stage;
    const auto package = stage.machine.folder() / "runner.zip";
    packHelper("RemoteExecution.Runner.exe", package);
    const auto home = stage.machine.folder() / "remoteexecution";
    RemoteExecutionUpdateController updates(stage.queue(), std::make_unique<Shelf>(package),
                                            std::make_unique<UnzipController>(stage.queue()));
    const auto update = [&](const std::string& version) {
        std::optional<bool> result;
        updates.downloadUpdate(version, version, [&](bool isThere) {
            if (!isThere) return void(result = false);
            updates.installUpdate({}, [&](bool isInstalled) { result = isInstalled; });
        });
        REQUIRE(stage.waitFor([&] { return result.has_value(); }));
        CHECK_FALSE(updates.isInProgress());
        return *result;
    };
    for (const auto* const useless : {"lost", "bad", "..", ""}) CHECK_FALSE(update(useless));
    REQUIRE(update("1.0"));
    // What agents have left that were killed after an update.
    fs::copy(home / "1.0", home / "0.9", fs::copy_options::recursive);
    REQUIRE(update("2.0"));
    CHECK(stage.waitFor([&] { return !fs::exists(home / "0.9"); }));
    CHECK_FALSE(update("bad"));
    CHECK(stage.waitFor([&] { return !fs::exists(home / "1.0"); }));
    // The same once more, as after a loss of what was noted.
    REQUIRE(update("2.0"));

    RemoteExecutionController runner(stage.queue(), stage.loop, "12 34");
    runner.setRunnerPath(updates.getFilePath());
    const auto ends = [&](const char* end) {
        return stage.log.count(std::string("unattended-remote-execution-finished-") + end);
    };

    SECTION("beside each other") {
        for (const auto* const job : {"0 after 300", "3 after 100", "endless"})
            runner.queueRun({
                "",
                job,
                "",
                "a \"b\" \\",
            });
        runner.runQueued();
        CHECK(runner.isRunning());
        // The last to start can be later than the ends of the others.
        REQUIRE(stage.waitFor([&] {
            return ends("successful") == 1 && ends("failed") == 1 &&
                   contentsOf(home / "journal").find("[endless]") != std::string::npos;
        }));
        const auto journal = contentsOf(home / "journal");
        for (const auto* const job : {"[0 after 300]", "[3 after 100]", "[endless]"})
            CHECK(journal.find(job) != std::string::npos);
        CHECK(journal.find("[--Credentials:HostId][][--Credentials:Token][a \"b\" \\]"
                           "[--Credentials:CompanyId][12 34][--ZeroTrust:ReferencePublicKeyHash][]") !=
              std::string::npos);
        if (GENERATE(true, false)) {
            stage.pass(9'000'999);
            CHECK(runner.isRunning());
            stage.pass(1);
        } else {
            runner.killAll();
        }
        REQUIRE(stage.waitFor([&] { return !runner.isRunning(); }));
        CHECK(ends("failed") == 2);
        CHECK(stage.waitFor([&] {
            return common::wts::FindProcessesByPath(home / "2.0/RemoteExecution.Runner.exe").empty();
        }));
        CHECK(stage.log.count("a \"b") == 0);
    }
    SECTION("only if it is ours") {
        std::ofstream(home / "2.0/RemoteExecution.Runner.exe", std::ios::app) << ' ';
        runner.run({"", "0 after 0", "", ""});
        runner.run({"", "0 after 0", "", ""});
        runner.killAll();
        runner.run({"", "0 after 0", "", ""});
        REQUIRE(stage.waitFor([&] { return !runner.isRunning(); }));
        CHECK(ends("failed") == 3);
        CHECK(stage.log.count("Certificate mismatch") == 1);
        CHECK_FALSE(fs::exists(home / "journal"));
    }
}

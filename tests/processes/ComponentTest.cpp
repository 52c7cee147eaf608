// The client plays whole sessions with itself. What happens there stands in src/component-test/; this starts
// it, and tells what went wrong.

#include <algorithm>
#include <catch2/catch.hpp>
#include <deque>
#include <fstream>
#include <iostream>
#include <list>
#include <sstream>

#include "component-test/FakeMessages.h"
#include "interprocess/IpcMessage.h"
#include "platform/state/Settings.h"
#include "platform/system/Launch.h"
#include "support/Browser.h"
#include "support/Built.h"
#include "support/Customer.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/ParameterFile.h"
#include "support/SecretSearch.h"
#include "support/StandIn.h"
#include "support/SupportSession.h"
#include "text/Text.h"
#include "windows.h"

namespace fs = std::filesystem;
using namespace std::chrono_literals;

namespace {

constexpr auto runner = "VeyradeskComponentTest";
constexpr auto monitoringToken = "token-5b0e-of-the-component-test";
constexpr auto library = "libVeyradeskRemoteSupport.so";

// A copy of the client that tests itself, on a machine of its own, with a screen, servers and a technician's
// page.
class TestedClient {
public:
    // The parameters are members of a JSON object, each behind a comma.
    explicit TestedClient(const std::string& parameters = {}) {
        trustAuthority();
        fs::remove(client.folder() / "params.json");
        for (const auto* file : {library, runner})
            client.install(built(std::string("component-test/") + file), file);
        for (const auto* const program :
             {"VeyradeskUi.exe", "VeyradeskUnattendedUi.exe", "VeyradeskCustomerAttendedAppUi.exe"})
            client.install(built(std::string("bin/") + program), program);
        const auto page = servers->pageUrl();
        std::ofstream(client.folder() / "component-test.json")
            << R"({"TestBackend":")" << page.substr(7, page.size() - 8)
            << R"(","InstallationId":"test","ChatEnabled":"1","CompanyToken":")" << invite() << '"'
            << R"(,"MonitoringToken":")" << monitoringToken << '"' << parameters << '}';
        servers->tell("hand-out " + built("component-test/unattended-updater.exe"));
        // The technician's restart must not end the test.
        platform::setSetting("restarts", "noted");
    }
    ~TestedClient() {
        if (_process) kill();
    }

    // Plays a test case, in the user's session unless another is given. Only an administrator sees how
    // services are.
    void start(const std::string& name, std::optional<DWORD> session = {}) {
        // After the third failure there is no session left in which something could still be found out.
        platform::Launch what{{text::toWide(runner), text::toWide(name), L"-w", L"NoTests", L"-x", L"3"},
                              platform::processIdentity()};
        if (session) what.identity.session = *session;
        what.identity.elevated = true;
        what.program = client.folder() / runner;
        what.folder = client.folder();
        what.isDetached = true;
        std::shared_ptr<platform::HostProcess> process;
        if (platform::launch(what, process) != ERROR_SUCCESS)
            throw std::runtime_error("the component test could not be started");
        _process.reset(OpenProcess(PROCESS_TERMINATE | PROCESS_QUERY_LIMITED_INFORMATION | SYNCHRONIZE, FALSE,
                                   process->id()));
    }
    void kill() const { TerminateProcess(_process.get(), 1); }

    // Tells each section, and in the end the exit code. Nothing when it takes too long.
    std::optional<unsigned> waitForEnd(std::chrono::minutes limit = 3min) const {
        const auto end = std::chrono::steady_clock::now() + limit;
        for (std::size_t told = 0; std::chrono::steady_clock::now() < end;) {
            const bool isOver = WaitForSingleObject(_process.get(), 1000) == WAIT_OBJECT_0;
            told = tellSections(client.log(runner), told);
            DWORD code = 1;
            if (isOver) return GetExitCodeProcess(_process.get(), &code), code;
        }
        return std::nullopt;
    }

    // The one that has begun last.
    std::string step() const {
        const std::string log = client.log(runner), mark = " STARTING ";
        const auto at = log.rfind(mark);
        return at == std::string::npos ? "its beginning"
                                       : log.substr(at + mark.size(), log.find('\n', at) - at - mark.size());
    }

    // Each failure, and what every process logged before it. Without any, what they logged last.
    std::string failures() const {
        std::string text;
        std::istringstream log(client.log(runner));
        for (std::string line; std::getline(log, line);) {
            const auto failure = line.find("FAILED: ");
            if (failure != std::string::npos)
                text += '\n' + line.substr(failure) + '\n' + latestLines(line.substr(0, timeLength));
        }
        return text.empty() ? "\nNo check has failed.\n" + latestLines("~") : text;
    }

    const Installation client;
    // They know the machine, and play its user. The agent's updates come without TLS.
    std::optional<StandIn> servers{std::in_place, StandIn::Security::None};

private:
    struct Closer {
        void operator()(HANDLE process) const { CloseHandle(process); }
    };
    static constexpr std::size_t timeLength = 25;

    // What an agent comes to the servers with.
    std::string invite() const {
        const auto invitation = servers->tell("invite");
        const auto file = client.machine().folder() / "settings";
        servers->download("/unattendedSettings?code=" + invitation.substr(invitation.find("code ") + 5, 20),
                          file);
        return parameterIn(file, "CompanyToken");
    }

    // Also where ./test shows them.
    static std::size_t tellSections(const std::string& log, std::size_t told) {
        const auto* const shown = std::getenv("TEST_STEPS");
        std::ofstream steps(shown ? shown : "/dev/null", std::ios::app);
        for (std::size_t end; (end = log.find('\n', told)) != std::string::npos; told = end + 1) {
            const auto line = log.substr(told, end + 1 - told);
            // A section, or a line of a table.
            for (const std::string mark : {"++ STARTING ", "] - | "}) {
                const auto at = line.find(mark);
                if (at == std::string::npos) continue;
                const auto step = "  " + line.substr(at + mark.size());
                std::cout << step;
                steps << step << std::flush;
            }
        }
        return told;
    }

    // Of every log, before a time.
    std::string latestLines(const std::string& until) const {
        std::string text;
        for (const auto& file : fs::directory_iterator(client.folder() / "appdata")) {
            if (file.path().extension() == ".log") text += latestLines(file, until);
        }
        return text;
    }

    static std::string latestLines(const fs::path& file, const std::string& until) {
        constexpr std::size_t most = 12, widest = 240;
        std::ifstream log(file);
        std::deque<std::string> latest;
        for (std::string line; std::getline(log, line) && line.substr(0, timeLength) <= until;) {
            // How messages travel fills the logs, and tells nothing here.
            if (line.empty() || line.find("IpcLocalSocket") != std::string::npos) continue;
            latest.push_back(line.substr(0, widest));
            if (latest.size() > most) latest.pop_front();
        }
        std::string text = file.filename().string() + ":\n";
        for (const auto& line : latest) text += "    " + line + '\n';
        return text;
    }

    std::unique_ptr<void, Closer> _process;
};

// Nobody asks this customer for remote control, so the page looks at the screen without.
class Onlooker {
public:
    explicit Onlooker(const StandIn& servers) {
        _browser.open(servers.pageUrl());
        _browser.waitFor(R"((window.look ??= Promise.all(
                ["media", "service", "sessions"].map(name => import(new URL(`${name}.js`, document.baseURI))))
            .then(([{MediaConnection}, {tell}, {onCustomer}]) => {
                const video = document.createElement("video");
                video.muted = video.autoplay = true;
                document.body.append(video);
                let customer;
                const signal = text => tell("say", customer, "MediaMessage", JSON.stringify({message: text})).catch(() => {});
                const media = new MediaConnection(video, signal, {});
                onCustomer("ConnectToSession", ({number}) => {
                    customer = number;
                    media.offer();
                });
                onCustomer("MediaSessionMessage", (session, {value}) => media.receive(value.message));
                window.isLooking = true;
            }), window.isLooking))");
    }

private:
    const Browser _browser;
};

std::vector<std::string> runningIn(const fs::path& folder) {
    std::vector<std::string> programs;
    for (const auto& process : fs::directory_iterator("/proc")) {
        std::error_code ignored;
        const auto program = fs::read_symlink(process.path() / "exe", ignored).string();
        if (program.rfind(folder.string(), 0) == 0) programs.push_back(program);
    }
    return programs;
}

// What a test enters for the customer, and the token of its servers: nobody else may know them.
class Secrets {
public:
    Secrets() {
        for (const auto* const secret : {monitoringToken, "lumbrick", "846203517"})
            _all.emplace_back(secret, 500ms);
    }
    // Neither in a log nor on a command line.
    void checkThatTheyAreKept(const fs::path& folder) const {
        for (const auto& secret : _all) {
            int searched = 0;
            for (const auto& file : secret.filesWith(folder, searched)) {
                if (file.extension() == ".log") FAIL_CHECK(file.string());
            }
            CHECK(secret.commandLine() == "");
        }
    }

private:
    std::list<SecretSearch> _all;
};

// It gets three times as long as it usually takes, and leaves nothing behind.
void play(const std::string& name, std::chrono::minutes limit, const std::string& parameters = {},
          std::optional<DWORD> session = {}) {
    fs::path folder;
    {
        TestedClient tested(parameters);
        folder = tested.client.folder();
        const MachineScreen screen;
        // For the agent's icon. It ends with the screen.
        std::system("trayer > /dev/null 2>&1 &");
        const Onlooker technician(*tested.servers);
        const Secrets secrets;
        tested.start(name, session);
        const auto result = tested.waitForEnd(limit);
        // The framework would break the lines.
        if (result != 0u) std::cout << tested.failures();
        CHECK((result ? "ended with " + std::to_string(*result) : "got stuck at " + tested.step()) ==
              "ended with 0");
        for (const auto* const logs : {"appdata", "service/logs"})
            secrets.checkThatTheyAreKept(folder / logs);
    }
    CHECK(runningIn(folder) == std::vector<std::string>());
}

} // namespace

TEST_CASE("Attended Stress Test") {
    play("Attended Stress Test", 3min);
}

TEST_CASE("Attended Stress Test over message queues") {
    play("Attended Stress Test", 3min, R"(,"IpcOverLocalSocket":"0")");
}

TEST_CASE("Attended Smoke Test") {
    play("Attended Smoke Test", 15min);
}

TEST_CASE("Unattended Regression Test") {
    play("Unattended Regression Test", 3min);
}

TEST_CASE("Unattended Offline Test") {
    play("Unattended Offline Test", 5min);
}

TEST_CASE("Unattended Smoke Test") {
    play("Unattended Smoke Test", 12min);
}

TEST_CASE("Customer Attended App Smoke Test") {
    play("Customer Attended App Smoke Test", 9min);
}

// For CI, and whoever changes the agent, the process checker or their updates.
TEST_CASE("Unattended Websocket Test", "[.long]") {
    play("Unattended Websocket Test", 6min);
}

TEST_CASE("Unattended Stability Test", "[.long]") {
    // It signs the user out, and starts programs after that: in their session it could not.
    constexpr DWORD servicesSession = 0;
    play("Unattended Stability Test", 30min, {}, servicesSession);
}

TEST_CASE("A component test that can't go on fails and leaves nothing behind") {
    fs::path folder;
    {
        TestedClient tested;
        const MachineScreen screen;
        folder = tested.client.folder();
        const auto startWithWindows = [&] {
            tested.start("Attended Stress Test");
            tested.client.waitForProcess("VeyradeskUi.exe");
        };
        SECTION("without one of the client's programs") {
            fs::remove(folder / "VeyradeskService.exe");
            tested.start("Attended Stress Test");
            CHECK(tested.waitForEnd().value_or(0) != 0);
        }
        SECTION("without the servers") {
            startWithWindows();
            tested.servers.reset();
            CHECK(tested.waitForEnd().value_or(0) != 0);
            // A crash handler ends after its process.
            CHECK(Installation::waitFor([&] { return runningIn(folder).empty(); }));
        }
        SECTION("without the runner") {
            startWithWindows();
            tested.kill();
            CHECK(tested.waitForEnd().value_or(0) != 0);
        }
    }
    CHECK(runningIn(folder) == std::vector<std::string>());
}

TEST_CASE("What customers get can't be tested, and is not linked with what tests") {
    const Installation client;
    client.install(built(std::string("component-test/") + runner), "VeyradeskTest.exe");
    CHECK(client.waitForExit(client.start("VeyradeskTest.exe")) == 1u);
    std::ifstream file(client.folder() / library, std::ios::binary);
    const std::string content{std::istreambuf_iterator<char>(file), {}};
    CHECK(content.find("This installation has no tests.") != std::string::npos);
    for (const auto* part : {"Catch2", "testport", "componenttest"})
        CHECK(content.find(part) == std::string::npos);
}

TEST_CASE("What a component test asks for does nothing at a customer's, whoever of the client says it") {
    using namespace interprocess::ipcmessages;
    const SupportSession session;
    REQUIRE(session.isListedAs("arrived"));
    session.technician("pick-up 1 Anna");
    const auto service = session.client.waitForProcess("VeyradeskService.exe");
    for (const IpcMessage& message : {
             IpcMessage(MockConnectionMessage{componenttest::createEnded()}),
             IpcMessage(MockConnectionMessage{componenttest::createRebootRequest()}),
             IpcMessage(MockDataChannelMessage{"AAAA"}),
             IpcMessage(DiagCommand{SimulateCrash{}}),
             IpcMessage(ScreenLockEvent{SessionChange::SignOut}),
             IpcMessage(EndSessionRequest{}),
         }) {
        customer::play("tell '" + persistence::json_serialize(message) + "'");
    }
    // Behind all of them.
    customer::play("say Still here.");
    CHECK(session.copies("Still here.") == std::pair(1, 1));
    CHECK(session.client.running("VeyradeskService.exe") == std::vector{service});
    CHECK(session.backend.tell("statuses 1").find("SignedOut") == std::string::npos);
}

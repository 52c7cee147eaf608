// The agent's link, with the test at its other end, as its tray, as its application, and as the clock.

#include <cmath>
#include <map>
#include <optional>

#include <catch2/catch.hpp>

#include "agent/QuickView.h"
#include "agent/SessionController.h"
#include "common/params/ComputerParams.h"
#include "common/params/Parameters.h"
#include "session/TestSession.h"
#include "support/LogLines.h"
#include "support/SilentCalls.h"
#include "text/Base64.h"

using namespace solvane::unattended;
using common::SessionChangeEvent;
using common::UnattendedStopReason;
using common::UnattendedStopReasonType;
using helper::ApplicationType;

namespace {

struct FakeLink final : common::IConnectionController {
    void start(const std::string& url) override { calls.push_back("start " + url); }
    void stop() override { calls.push_back("stop"); }
    void restart() override { calls.push_back("restart"); }
    void sendMessage(const common::Bytes& message, Completion) override {
        sent.emplace_back(message.begin(), message.end());
    }
    void setProxyCredentials(const std::string&, const std::wstring&, const std::wstring&) override {}
    void setHeader(const std::string&, const std::string& value) override {
        const auto bytes = common::util::base64DecodeToBytes(value);
        header.assign(bytes.begin(), bytes.end());
    }
    void resetBackoff() override {}
    void setSecondaryAndFallbackUrls(const std::string& secondary, const std::string&) override {
        calls.push_back("secondary " + secondary);
    }
    void requestStart(std::int32_t) override { calls.push_back("requestStart"); }
    bool wasRefused() const override { return isBlocked; }

    bool isBlocked = false;
    std::vector<std::string> calls;
    std::vector<std::string> sent;
    std::string header;
};

struct FakeCalls final : SilentCalls {
    bool requestAppletDownloadParam(const std::string&, const std::string& pinCode,
                                    Answer<vdkcommands::DownloadApplet> answer) override {
        answers[pinCode] = std::move(answer);
        return true;
    }
    bool requestAwsHealthCheck(const std::string& url, const std::string& region,
                               std::function<void(AwsRegionStatus)> answer) override {
        healthChecks.push_back(url + ' ' + region);
        answer(health);
        return true;
    }

    std::map<std::string, Answer<vdkcommands::DownloadApplet>> answers;
    std::vector<std::string> healthChecks;
    AwsRegionStatus health = AwsRegionStatus::Healthy;
};

struct FakeApplets final : IAppletController {
    void startApplet(const std::string&, const std::string&, const std::string&,
                     const std::string&) override {}
    void cacheApplet(const std::string&, const std::string&) override {}
    void downloadParams(const std::string& url, AreWanted areWanted, Completion completion) override {
        asked.push_back({url, std::move(areWanted), std::move(completion)});
    }
    void answer(std::size_t number, bool canSave) {
        const auto request = asked[number];
        request.completion(request.areWanted() && canSave);
    }
    void answerLast(bool canSave) { answer(asked.size() - 1, canSave); }

    struct Request {
        std::string url;
        AreWanted areWanted;
        Completion completion;
    };
    std::vector<Request> asked;
};

struct FakeUpdates final : IUpdateController {
    void downloadUpdate(const std::string&, const std::string& version, Completion completion) override {
        ++downloads;
        if (isNewer) downloaded = version;
        completion(isNewer);
    }
    void installUpdate(const std::wstring&, Completion completion) override {
        installed.push_back(std::exchange(downloaded, {}));
        completion(canStart);
    }
    bool hasDownloadedUpdate() const override { return !downloaded.empty(); }
    bool isInProgress() const override { return false; }
    std::wstring getFilePath() const override { return {}; }
    void setState(State value) override { state = value; }
    State getState() const override { return state; }
    void setVersion(const std::string& value) override { version = value; }
    std::string getVersion() const override { return version; }

    State state = State::Idle;
    std::string version, downloaded;
    std::vector<std::string> installed;
    int downloads = 0;
    bool isNewer = true, canStart = true;
};

struct FakeModules final : IExternalFeatureModuleController {
    void start() override {}
    void stop() override {}
    void forwardCommand(const ExternalFeatureModuleCommand&) override {}
    void onTokenReceived(const std::string&) override {}
};

struct FakeRunner final : IRemoteExecutionController {
    void run(const RemoteExecutionRequest&) override { ++jobs; }
    void runQueued() override {}
    void setRunnerPath(const std::wstring&) override {}
    void queueRun(const RemoteExecutionRequest&) override {}
    bool isRunning() const override { return jobs > 0; }
    void killAll() override { end(); }
    void setReferencePublicKeyHash(const std::wstring&) override {}
    void end() { jobs = 0; }

    int jobs = 0;
};

struct FakeTray final : IUserInterfaceController {
    using State = interprocess::ipcmessages::ConnectionStateChanged::State;

    bool send(const interprocess::ipcmessages::IpcMessage&) override { return true; }
    bool sendSync(const interprocess::ipcmessages::IpcMessage& message) override {
        if (const auto* const change =
                std::get_if<interprocess::ipcmessages::ConnectionStateChanged>(&message))
            state = change->state;
        return true;
    }

    State state = State::Offline;
};

struct FirstQueue final : common::ITaskScheduler {
    std::unique_ptr<common::ITaskQueue> createTaskQueue(const std::string&) override {
        auto created = std::make_unique<ManualTaskQueue>();
        if (!queue) queue = created.get();
        return created;
    }
    int run() override { return 0; }
    void stop() override {}
    void runWhile(const common::ITaskQueue::Condition&) override {}
    void runTasks(const std::string&, bool) override {}
    std::size_t taskCount() const override { return 0; }
    common::IMainLoop& mainLoop() override { std::abort(); }

    ManualTaskQueue* queue = nullptr;
};

// On a machine of its own.
class Agent : private ISessionControllerDelegate {
public:
    Agent() {
        params.setValue(param::WebsiteUrl, "https://agents.test");
        params.setValue(param::CompanyToken, "company-token");
        SessionController::Parts parts;
        const auto make = [](auto& part, auto* made) {
            part.reset(made);
            return made;
        };
        link = make(parts.link, new FakeLink);
        calls = make(parts.calls, new FakeCalls);
        applets = make(parts.applets, new FakeApplets);
        updates = make(parts.updates, new FakeUpdates);
        modules = make(parts.helpers.modules, new FakeModules);
        runner = make(parts.helpers.runner, new FakeRunner);
        controller.emplace(scheduler, params, links, tray, std::move(parts));
        controller->setDelegate(this);
        servers = link->delegate();
    }

    void connect() { servers->onConnected({}, 0, {}, {}); }
    void say(const std::string& text) { servers->onMessage({text.begin(), text.end()}); }
    void click(const std::string& session, const char* forced = "0") {
        say(R"({"Type":"DownloadApplet","GetParamsUrl":")" + session + R"(","Forced":")" + forced + "\"}");
    }
    void pass(std::int64_t milliseconds) { scheduler.queue->advance(milliseconds); }
    void hear(const interprocess::ipcmessages::IpcMessage& message, ApplicationType from) {
        links.notify(&interprocess::IIpcControllerClient::onIpcClientMessageReceived, from,
                     persistence::json_serialize(message));
    }
    std::size_t count(const std::vector<std::string>& list, const std::string& text) const {
        return static_cast<std::size_t>(std::count_if(list.begin(), list.end(), [&](const auto& entry) {
            return entry.find(text) != std::string::npos;
        }));
    }
    std::vector<std::string> sessions() const {
        std::vector<std::string> urls;
        for (const auto& request : applets->asked) urls.push_back(request.url);
        return urls;
    }

    TestMachine machine;
    common::ComputerParams params;
    FirstQueue scheduler;
    testsession::FakeLinks links;
    FakeTray tray;
    FakeLink* link = nullptr;
    FakeCalls* calls = nullptr;
    FakeApplets* applets = nullptr;
    FakeUpdates* updates = nullptr;
    FakeModules* modules = nullptr;
    FakeRunner* runner = nullptr;
    std::optional<SessionController> controller;
    common::IConnectionControllerDelegate* servers = nullptr;
    int started = 0;
    int takenOver = 0;
    std::vector<UnattendedStopReasonType> stopped;

private:
    void sessionControllerStopped(const UnattendedStopReason& reason) override {
        stopped.push_back(reason.type);
    }
    bool startRemoteSession() override {
        ++started;
        return true;
    }
    void stopRemoteSession() override { ++takenOver; }
};

constexpr auto accepted = R"({"Type":"CompanyTokenAccepted","DeviceToken":"device-1"})";
constexpr auto heartbeat = R"({"Type":"Heartbeat"})";

} // namespace

TEST_CASE("A check of an old connection leaves the next one alone, and each has one heartbeat") {
    Agent agent;
    agent.connect();
    agent.pass(50'000);
    agent.servers->onDisconnected(true);
    agent.connect();
    agent.pass(20'000);
    CHECK(agent.link->calls.empty());

    agent.say(accepted);
    agent.say(accepted);
    agent.pass(3'000);
    CHECK(agent.count(agent.link->sent, heartbeat) == 1);
    agent.servers->onDisconnected(true);
    agent.connect();
    agent.say(accepted);
    agent.pass(3'000);
    CHECK(agent.count(agent.link->sent, heartbeat) == 2);

    agent.servers->onDisconnected(true);
    agent.connect();
    agent.pass(60'000);
    CHECK(agent.link->calls == std::vector<std::string>{"restart"});
}

TEST_CASE("A tray that comes while the servers look at the token hears that they have taken it") {
    Agent agent;
    agent.connect();
    agent.links.notify(&interprocess::IIpcControllerClient::onIpcClientConnected, "UnattendedUi");
    CHECK(agent.tray.state == FakeTray::State::Offline);
    agent.say(accepted);
    CHECK(agent.tray.state == FakeTray::State::Online);
}

TEST_CASE("Whoever closes the question for a proxy's password keeps the agent, which goes on trying") {
    Agent agent;
    agent.servers->onProxyAuthenticationRequired("proxy:3128");
    agent.hear(interprocess::ipcmessages::ProxyPasswordResponse{{}, {}, {}, true},
               ApplicationType::UnattendedUi);
    CHECK_FALSE(agent.controller->isStopping());
    CHECK(agent.count(agent.link->calls, "requestStart") == 1);
}

TEST_CASE("The agent floods nobody with heartbeats") {
    Agent agent;
    agent.params.setValue(param::HeartbeatPeriodInMs, GENERATE("0", "soon", "-5"));
    agent.connect();
    agent.say(accepted);
    agent.pass(2'999);
    CHECK(agent.count(agent.link->sent, heartbeat) == 0);
    agent.pass(1);
    CHECK(agent.count(agent.link->sent, heartbeat) == 1);
}

TEST_CASE("The agent notices servers that have fallen silent, and gives them the time to answer") {
    Agent agent;
    agent.params.setValue(param::HeartbeatPeriodInMs, "100");
    agent.params.setValue(param::HeartbeatTimeoutInMs, "1");
    agent.connect();
    agent.say(accepted);
    Sleep(200);
    agent.pass(100);
    CHECK(agent.link->calls.empty());
    Sleep(2'000);
    agent.pass(100);
    CHECK(agent.link->calls == std::vector<std::string>{"restart"});
}

TEST_CASE("Nothing that the servers say costs the device its token, or shows one in the log") {
    const LogLines log;
    Agent agent;
    agent.connect();
    agent.say(accepted);
    REQUIRE(agent.params.getValue(param::DeviceToken) == "device-1");
    for (const auto* const message :
         {R"({"Type":"CompanyTokenAccepted"})", R"({"Type":"UpdateDeviceToken"})",
          R"({"Type":"DeviceTokenAccepted"})", R"({"Type":"UpdateDeviceToken","Token":17})",
          R"({"Type":"UpdateDeviceToken","Token":"device-2)", R"({"Type":4,"Token":"device-2"})",
          R"(["device-2"])", R"({"Type":"Surprise","Token":"device-2"})", "",
          "<html>Sign in with device-2</html>", R"({"Type":"Reconnect"})",
          R"({"Type":"DownloadApplet","Forced":true})"}) {
        agent.say(message);
        CHECK(agent.params.getValue(param::DeviceToken) == "device-1");
    }
    agent.say(R"({"Type":"UpdateDeviceToken","Token":"device-2"})");
    CHECK(agent.params.getValue(param::DeviceToken) == "device-2");
    CHECK(agent.applets->asked.empty());
    CHECK(log.find("device-1").empty());
    CHECK(log.find("device-2").empty());
}

TEST_CASE("An agent whose token the servers do not take introduces itself now and then") {
    Agent agent;
    agent.params.setValue("DeviceToken", "device-1");
    agent.controller->start("https://agents.test");
    std::string tokens;
    const auto tryThrice = [&](const auto& meet) {
        for (int i = 0; i < 3; ++i) {
            tokens += agent.link->header.find("company-token") == std::string::npos ? 'd' : 'c';
            meet();
            agent.servers->onDisconnected(true);
        }
    };
    const auto nobody = [] {};
    const auto silence = [&] { agent.connect(); };
    tryThrice(nobody);
    tryThrice(silence);
    tryThrice(nobody);
    CHECK(tokens == "dddddcddd");
    agent.link->isBlocked = true;
    tryThrice(nobody);
    agent.link->isBlocked = false;
    CHECK(tokens == "dddddcdddddc");
    agent.connect();
    agent.say(R"({"Type":"DeviceTokenAccepted"})");
    // The end of a good link is no refusal.
    agent.servers->onDisconnected(true);
    tryThrice(silence);
    CHECK(tokens == "dddddcdddddcddc");
}

TEST_CASE("A session that is being prepared counts like one that runs") {
    Agent agent;
    agent.click("first");
    agent.click("second");
    agent.hear(interprocess::ipcmessages::CustomerJoinSessionRequest{"123"}, ApplicationType::UnattendedUi);
    CHECK(agent.sessions() == std::vector<std::string>{"first"});
    CHECK(agent.calls->answers.empty());
    CHECK(agent.count(agent.link->sent, "RejectedConnectionRequestOtherSessionIsInProgress") == 1);

    SECTION("whoever was refused comes next") {
        agent.applets->answerLast(true);
        CHECK(agent.started == 1);
        agent.controller->onRemoteSessionStarted();
        agent.controller->onRemoteSessionEnded();
        CHECK(agent.sessions() == std::vector<std::string>{"first", "second"});
    }
    SECTION("one that can't begin frees the device") {
        agent.applets->answerLast(false);
        CHECK(agent.started == 0);
        agent.applets->answerLast(false);
        agent.click("third");
        CHECK(agent.sessions() == std::vector<std::string>{"first", "second", "third"});
    }
    SECTION("a forced request takes its place") {
        agent.click("third", "1");
        agent.applets->answerLast(true);
        agent.applets->answer(0, true);
        CHECK(agent.started == 1);
        CHECK(agent.takenOver == 0);
        agent.controller->onRemoteSessionStarted();
        agent.pass(1000);
        for (int click = 0; click < 2; ++click) agent.click("fourth", "1");
        CHECK(agent.takenOver == 2);
        agent.controller->onRemoteSessionEnded();
        CHECK(agent.sessions().back() == "fourth");
    }
    SECTION("of many forced requests the last one counts") {
        for (const auto* const session : {"third", "fourth", "fifth"}) agent.click(session, "1");
        CHECK(agent.sessions().back() == "fifth");
        for (std::size_t number = 0; number < 3; ++number) agent.applets->answer(number, true);
        CHECK(agent.started == 0);
        agent.applets->answerLast(true);
        CHECK(agent.started == 1);
    }
}

TEST_CASE("An agent that ends begins nothing, and an uninstallation replaces any other reason") {
    Agent agent;
    agent.connect();
    agent.click("first");
    agent.applets->answerLast(true);
    agent.controller->onRemoteSessionStarted();
    agent.click("second");
    agent.say(R"({"Type":"UpdateYourself","DownloadUrl":"https://updates.test","NewVersion":"6"})");
    agent.pass(0);

    SECTION("after the session, who waits comes first, and then the update") {
        agent.controller->onRemoteSessionEnded();
        CHECK(agent.sessions().back() == "second");
        CHECK(agent.updates->installed.empty());
        const bool canBegin = GENERATE(true, false);
        agent.applets->answerLast(canBegin);
        if (canBegin) {
            agent.controller->onRemoteSessionStarted();
            CHECK(agent.updates->installed.empty());
            agent.controller->onRemoteSessionEnded();
        }
        CHECK(agent.updates->installed == std::vector<std::string>{"6"});
    }
    SECTION("a sign-out leaves both to the next agent") {
        agent.controller->stop(UnattendedStopReasonType::SignedOut);
        agent.controller->onRemoteSessionEnded();
        agent.click("third");
        CHECK(agent.sessions() == std::vector<std::string>{"first"});
        CHECK(agent.updates->installed.empty());

        agent.controller->stop(UnattendedStopReasonType::SessionChange);
        // Only the process checker's service may ask for it.
        agent.hear(interprocess::ipcmessages::CustomerUninstallRequest{}, ApplicationType::UnattendedUi);
        CHECK(agent.count(agent.link->sent, "UninstallRequested") == 0);
        agent.hear(interprocess::ipcmessages::CustomerUninstallRequest{}, ApplicationType::ProcessChecker);
        CHECK(agent.count(agent.link->sent, "UninstallRequested") == 1);
        agent.controller->stop(UnattendedStopReasonType::SystemShutdown);
        agent.servers->onDisconnected(false);
        CHECK(agent.stopped == std::vector{UnattendedStopReasonType::UninstallRequest});
    }
    SECTION("also when the link is gone already") {
        agent.controller->stop(UnattendedStopReasonType::SignedOut);
        agent.servers->onDisconnected(false);
        agent.say(R"({"Type":"UninstallYourself"})");
        CHECK(agent.stopped ==
              std::vector{UnattendedStopReasonType::SignedOut, UnattendedStopReasonType::UninstallRequest});
    }
}

TEST_CASE(
    "An update begins when no job of the agent's helpers is under way, and an uninstallation ends them") {
    Agent agent;
    const auto offer = [&] {
        agent.say(R"({"Type":"UpdateYourself","DownloadUrl":"u","NewVersion":"6"})");
        agent.pass(0);
    };
    agent.runner->run({});
    offer();
    CHECK(agent.updates->downloads == 0);
    agent.runner->end();
    offer();
    CHECK(agent.updates->installed == std::vector<std::string>{"6"});
    agent.runner->run({});
    agent.say(R"({"Type":"UninstallYourself"})");
    CHECK_FALSE(agent.runner->isRunning());
}

TEST_CASE("A version whose installer was started 20 times rests until the next daily look") {
    Agent agent;
    agent.controller->checkForUpdate();
    const auto triesOf = [&](const std::string& version, int offers = 30) {
        const auto before = agent.updates->downloads;
        for (int offer = 0; offer < offers; ++offer) {
            agent.say(R"({"Type":"UpdateYourself","DownloadUrl":"u","NewVersion":")" + version + "\"}");
            agent.pass(0);
            // Each time a new agent comes, and finds that it is offered again.
            agent.updates->state = IUpdateController::State::Idle;
        }
        return agent.updates->downloads - before;
    };
    CHECK(triesOf("6.0") == 20);
    CHECK(triesOf("6.1") == 20);
    CHECK(triesOf("6.1") == 0);
    agent.pass(24 * 3'600'000);
    CHECK(triesOf("6.1") == 20);
    // What is not started does not count.
    (GENERATE(true, false) ? agent.updates->isNewer : agent.updates->canStart) = false;
    CHECK(triesOf("6.2") == 30);
    agent.params.setBool(param::NoUpdate, true);
    CHECK(triesOf("6.3") == 0);
}

TEST_CASE("The modules' need of a new token reaches the servers") {
    Agent agent;
    agent.modules->delegate()->requestToken();
    CHECK(agent.link->sent == std::vector<std::string>{R"({"type":"TokenRequest"})"});
}

TEST_CASE("A quick view of the computer is sent whole or not at all") {
    Agent agent;
    vdkcommands::QuickView quick;
    quick.processorUsage.cpuUsageTotal = 12.5;
    quick.accountInfo = {L"anna", L"example.org"};
    agent.controller->sendQuickView(quick);
    REQUIRE(agent.link->sent.size() == 1);
    CHECK(agent.link->sent[0].rfind(R"({"type":"ResponseQuickViewUpdates","payload":{"trafficInfo":{)", 0) ==
          0);
    CHECK(agent.count(agent.link->sent,
                      R"("accountInfo":{"accountName":"anna","domainName":"example.org"})") == 1);
    agent.controller->sendQuickView(vdkcommands::QuickViewHistory());
    CHECK(agent.count(agent.link->sent,
                      R"({"type":"ResponseQuickViewHistory","payload":{"processorUsage":{)") == 1);
    quick.processorUsage.cpuUsageIdle = std::nan("");
    agent.controller->sendQuickView(quick);
    CHECK(agent.link->sent.size() == 2);
}

TEST_CASE("The link leaves a region of the servers that is not well") {
    Agent agent;
    agent.controller->startAwsHealthCheck();
    agent.pass(300'000);
    CHECK(agent.calls->healthChecks.empty());
    agent.params.setValue(param::CurrentAwsRegion, "north");
    agent.pass(300'000);
    agent.calls->health = IApiEndpointCalls::AwsRegionStatus::Unknown;
    agent.pass(300'000);
    CHECK(agent.link->calls.empty());
    agent.calls->health = IApiEndpointCalls::AwsRegionStatus::Unhealthy;
    agent.pass(300'000);
    CHECK(agent.calls->healthChecks == std::vector<std::string>(3, "https://agents.test/health north"));
    CHECK(agent.link->calls == std::vector<std::string>{"restart"});
}

TEST_CASE("A link that never tells of its end does not keep the agent") {
    Agent agent;
    agent.controller->stop(UnattendedStopReasonType::SignedOut);
    CHECK(agent.stopped.empty());
    agent.pass(5'000);
    CHECK(agent.stopped == std::vector{UnattendedStopReasonType::SignedOut});
}

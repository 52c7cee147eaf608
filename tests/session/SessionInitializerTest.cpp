#include "session/SessionInitializer.h"

#include <catch2/catch.hpp>

#include "session/TestSession.h"
#include "support/LogLines.h"
#include "support/ManualTaskQueue.h"
#include "support/ServerProcess.h"
#include "support/TestPlatform.h"
#include "support/UserProxy.h"

namespace {

// What becomes of a PIN, with the test as the clock.
struct Admission {
    explicit Admission(RunningPlatform& platform)
        : initializer(*platform, links, scheduler.createTaskQueue("test"), [this] { ++silences; }) {}

    bool request(const std::string& website) {
        return initializer.requestSessionParameters(
            website, "123456", [this](int result, const std::string& websocketUrl, const std::string& id) {
                status = result;
                address = websocketUrl;
                session = id;
            });
    }
    void hear(const interprocess::ipcmessages::IpcMessage& message) {
        links.notify(&interprocess::IIpcControllerClient::onIpcClientMessageReceived,
                     helper::ApplicationType::AttendedUi, persistence::json_serialize(message));
    }

    testsession::FakeLinks links;
    ManualScheduler scheduler;
    int silences = 0;
    int status = -1;
    std::string session, address;
    solvane::service::SessionInitializer initializer;
};

std::string answering(const std::string& answer) {
    return "location = /Applet/api/Sessions/v1/InitPrivateSession { " + answer + " }";
}

constexpr auto admission = R"(return 200 '{"SessionId":"4711","WebsocketUrl":"wss://127.0.0.1/session"}';)";

} // namespace

TEST_CASE("A PIN leads to a session of the service, and nowhere else") {
    struct Case {
        const char* reply;
        int status;
    };
    const auto [reply, expected] = GENERATE(values<Case>({
        {R"({"SessionId":"4711","WebsocketUrl":"wss://127.0.0.1/session","More":1})", 201},
        {R"({"SessionId":"4711","WebsocketUrl":"wss://elsewhere.example/session"})", 0},
        {R"({"SessionId":"4711","WebsocketUrl":"wss://127.0.0.1@elsewhere.example/session"})", 0},
        {R"({"SessionId":"4711"})", 0},
        {R"({"SessionId":4711,"WebsocketUrl":"wss://127.0.0.1/session"})", 0},
        {R"(["SessionId"])", 0},
        {"It works!", 0},
    }));
    INFO(reply);
    TestPlatform platform;
    trustAuthority();
    const auto server = startNginx(answering(std::string("return 200 '") + reply + "';"));
    Admission admission(platform);
    REQUIRE(admission.request("https://127.0.0.1:" + std::to_string(server.port())));
    REQUIRE(platform.runUntil([&] { return admission.status != -1; }));
    CHECK(admission.status == expected);
    CHECK(admission.session == (expected == 201 ? "4711" : ""));
    CHECK(admission.address == (expected == 201 ? "wss://127.0.0.1/session" : ""));

    for (const auto* foreign : {"", "https://elsewhere.example", "https://127.0.0.1@elsewhere.example"})
        CHECK_FALSE(admission.request(foreign));
}

TEST_CASE("Servers that don't answer are asked for a minute, and a refusal is taken at its word") {
    const auto [answer, isRefusal] = GENERATE(table<const char*, bool>({{"return 403;", true},
                                                                        {"return 404;", true},
                                                                        {"return 400;", true},
                                                                        {"return 503;", false},
                                                                        {"return 502;", false},
                                                                        {"return 444;", false}}));
    INFO(answer);
    TestPlatform platform;
    trustAuthority();
    const auto server = startNginx(answering(answer));
    Admission admission(platform);
    REQUIRE(admission.request("https://127.0.0.1:" + std::to_string(server.port())));
    for (int tries = 1; tries <= 19 && !isRefusal; ++tries) {
        REQUIRE(platform.runUntil([&] { return admission.silences == tries; }));
        CHECK(admission.status == -1);
        admission.scheduler.queue->advance(3000);
    }
    if (!isRefusal) admission.scheduler.queue->advance(3000);
    REQUIRE(platform.runUntil([&] { return admission.status != -1; }));
    CHECK(admission.status == 0);
    CHECK((admission.silences == 0) == isRefusal);
}

TEST_CASE("Servers that say nothing are asked anew, also behind a connection that stays open") {
    TestPlatform platform;
    trustAuthority();
    const auto server = startNginx(answering(admission));
    server.freeze();
    Admission admission(platform);
    REQUIRE(admission.request("https://127.0.0.1:" + std::to_string(server.port())));
    admission.scheduler.queue->advance(19'999);
    CHECK(admission.silences == 0);
    admission.scheduler.queue->advance(1);
    CHECK(admission.silences == 1);
    admission.scheduler.queue->advance(40'000);
    CHECK(admission.silences == 2);
    CHECK(admission.status == 0);
}

TEST_CASE("A PIN waits for a proxy's password as long as the proxy is on the way") {
    const bool isClosed = GENERATE(false, true);
    INFO(isClosed);
    const LogLines log;
    const TestMachine machine;
    trustAuthority();
    const auto server = startNginx(answering(admission));
    const auto way = startSquid("basic");
    const auto home = startOpenProxy(way.port());
    auto office = startSquid("basic");
    setUserProxy("127.0.0.1:" + std::to_string(office.port()));
    RunningPlatform platform;
    platform->setProxyCredentialsRequestHandler([](const std::string&) {});
    Admission admission(platform);
    REQUIRE(admission.request("https://service.test:" + std::to_string(server.port())));
    // A try may only find out that a former way has gone.
    const auto tryUntil = [&](const auto& isMet, std::int64_t pause, int growth) {
        for (int failures = 0; failures < 4; ++failures) {
            const auto before = log.count("No answer");
            platform.runUntil([&] { return isMet() || log.count("No answer") > before; });
            if (isMet()) return true;
            admission.scheduler.queue->advance(pause);
            pause *= growth;
        }
        return false;
    };
    const auto hasAnswer = [&] { return admission.status != -1; };
    const auto& questions = admission.links.toUi;
    REQUIRE(tryUntil([&] { return !questions.empty(); }, 3000, 1));
    const auto question = std::get<interprocess::ipcmessages::ProxyPasswordRequest>(questions.front());

    setUserProxy("127.0.0.1:" + std::to_string(home.port()));
    office.stop();
    if (isClosed) {
        admission.hear(interprocess::ipcmessages::ProxyPasswordResponse{question.from, {}, {}, true});
    } else {
        admission.scheduler.queue->advance(5000);
    }
    REQUIRE((isClosed ? tryUntil(hasAnswer, 3000, 1) : tryUntil(hasAnswer, 10'000, 2)));
    CHECK(admission.status == 201);
    CHECK(questions.size() == 1);
}

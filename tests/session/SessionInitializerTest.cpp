#include "session/SessionInitializer.h"

#include <algorithm>

#include <catch2/catch.hpp>

#include "network/proxy/INetworkConnectivity.h"
#include "session/TestSession.h"
#include "support/LogLines.h"
#include "support/ManualTaskQueue.h"
#include "support/ServerProcess.h"
#include "support/TestPlatform.h"
#include "support/UserProxy.h"

using network::Hindrance;

namespace {

// What becomes of a PIN, with the test as the clock.
struct Admission {
    explicit Admission(RunningPlatform& platform)
        : initializer(*platform, links, scheduler.createTaskQueue("test"), [this] { ++silences; }) {}

    bool request(const std::string& website) {
        return initializer.requestSessionParameters(
            website, "123456", [this](const std::string& websocketUrl, const std::string& id) {
                isOver = true;
                address = websocketUrl;
                session = id;
            });
    }
    // After a failed try, begins the next one. If the clock went on, that one's time could be over before Qt
    // has sent it.
    void tryAgain() {
        scheduler.queue->advance(pauseMs);
        pauseMs = std::min(2 * pauseMs, 15'000);
    }
    void hear(const interprocess::ipcmessages::IpcMessage& message) {
        links.notify(&interprocess::IIpcControllerClient::onIpcClientMessageReceived,
                     helper::ApplicationType::AttendedUi, persistence::json_serialize(message));
    }

    testsession::FakeLinks links;
    ManualScheduler scheduler;
    int silences = 0, pauseMs = 3000;
    bool isOver = false;
    std::string session, address;
    solvane::service::SessionInitializer initializer;
};

std::string answering(const std::string& answer) {
    return "location = /Applet/api/Sessions/v1/InitPrivateSession { " + answer + " }";
}

constexpr auto admission = R"(return 200 '{"SessionId":"4711","WebsocketUrl":"wss://127.0.0.1/session"}';)";

} // namespace

TEST_CASE("A PIN leads to a session of the client's own servers, and nowhere else") {
    struct Case {
        const char* reply;
        Hindrance hindrance;
    };
    const auto [reply, expected] = GENERATE(values<Case>({
        {R"({"SessionId":"4711","WebsocketUrl":"wss://127.0.0.1/session","More":1})", Hindrance::None},
        {R"({"SessionId":"4711","WebsocketUrl":"wss://elsewhere.example/session"})", Hindrance::Servers},
        {R"({"SessionId":"4711","WebsocketUrl":"wss://127.0.0.1@elsewhere.example/session"})",
         Hindrance::Servers},
        {R"({"SessionId":"4711"})", Hindrance::Servers},
        {R"({"SessionId":4711,"WebsocketUrl":"wss://127.0.0.1/session"})", Hindrance::Servers},
        {R"(["SessionId"])", Hindrance::Servers},
        {"<html>Welcome to our hotel!</html>", Hindrance::SignInPage},
        {"", Hindrance::Servers},
    }));
    INFO(reply);
    TestPlatform platform;
    trustAuthority();
    const auto server =
        startNginx(answering(std::string("default_type text/html; return 200 '") + reply + "';"));
    Admission admission(platform);
    REQUIRE(admission.request("https://127.0.0.1:" + std::to_string(server.port())));
    REQUIRE(platform.runUntil([&] { return admission.isOver || admission.silences > 0; }));
    const bool isAdmitted = expected == Hindrance::None;
    CHECK(admission.isOver == isAdmitted);
    CHECK(admission.session == (isAdmitted ? "4711" : ""));
    CHECK(admission.address == (isAdmitted ? "wss://127.0.0.1/session" : ""));
    CHECK(platform->getProxyAuthenticator()->connectivity()->GetHindrance() == expected);

    for (const auto* foreign : {"", "https://elsewhere.example", "https://127.0.0.1@elsewhere.example"})
        CHECK_FALSE(admission.request(foreign));
}

TEST_CASE("Only servers that know no session for a PIN are not asked again") {
    const auto [answer, hindrance] =
        GENERATE(table<const char*, Hindrance>({{"return 404;", Hindrance::SupportKey},
                                                {"return 400;", Hindrance::SupportKey},
                                                {"return 410;", Hindrance::SupportKey},
                                                {"return 302 https://hotel.test/;", Hindrance::SignInPage},
                                                {"return 511;", Hindrance::SignInPage},
                                                {"return 403;", Hindrance::Blocked},
                                                {"return 401;", Hindrance::Blocked},
                                                {"return 429;", Hindrance::Servers},
                                                {"return 503;", Hindrance::Servers},
                                                {"return 502;", Hindrance::Servers},
                                                {"return 444;", Hindrance::Servers}}));
    const bool isRefusal = hindrance == Hindrance::SupportKey;
    INFO(answer);
    TestPlatform platform;
    trustAuthority();
    const auto server = startNginx(answering(answer));
    Admission admission(platform);
    REQUIRE(admission.request("https://127.0.0.1:" + std::to_string(server.port())));
    for (int tries = 1; tries <= 6 && !isRefusal; ++tries) {
        REQUIRE(platform.runUntil([&] { return admission.silences == tries; }));
        CHECK(platform->getProxyAuthenticator()->connectivity()->GetHindrance() == hindrance);
        admission.tryAgain();
    }
    if (isRefusal) REQUIRE(platform.runUntil([&] { return admission.isOver; }));
    CHECK(admission.isOver == isRefusal);
    CHECK(admission.session.empty());
    CHECK((admission.silences == 0) == isRefusal);
}

TEST_CASE("Servers that say nothing are asked anew, until they answer") {
    TestPlatform platform;
    trustAuthority();
    auto server = startNginx(answering(admission));
    server.freeze();
    Admission admission(platform);
    auto& way = *platform->getProxyAuthenticator()->connectivity();
    way.SetHindrance(Hindrance::Blocked);
    REQUIRE(admission.request("https://127.0.0.1:" + std::to_string(server.port())));
    // The try has begun once it has forgotten what was in the way of others.
    REQUIRE(platform.runUntil([&] { return way.GetHindrance() == Hindrance::None; }));
    admission.scheduler.queue->advance(9'999);
    CHECK(admission.silences == 0);
    admission.scheduler.queue->advance(1);
    CHECK(admission.silences == 1);
    CHECK(way.GetHindrance() == Hindrance::Servers);
    admission.scheduler.queue->advance(600'000);
    CHECK(admission.silences > 10);
    server.stop();
    server.start();
    // The next try begins in this time, and does not run out.
    admission.scheduler.queue->advance(20'000);
    REQUIRE(platform.runUntil([&] { return admission.isOver; }));
    CHECK(admission.session == "4711");
}

TEST_CASE("A PIN waits for a proxy's password as long as the proxy is on the way") {
    const bool isPutOff = GENERATE(false, true);
    INFO(isPutOff);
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
    // A try may only find out that a former way has gone. The next one follows each that fails, also one that
    // failed before this is called.
    int failures = 0;
    const auto tryUntil = [&](const auto& isMet) {
        for (int tries = 0; tries < 4; ++tries) {
            platform.runUntil([&] { return isMet() || log.count("No answer") > failures; });
            if (isMet()) return true;
            failures = log.count("No answer");
            admission.tryAgain();
        }
        return false;
    };
    const auto& questions = admission.links.toUi;
    REQUIRE(tryUntil([&] { return !questions.empty(); }));
    const auto question = std::get<interprocess::ipcmessages::ProxyPasswordRequest>(questions.front());
    if (isPutOff) {
        admission.hear(interprocess::ipcmessages::ProxyPasswordResponse{question.from, {}, {}, true});
        tryUntil([&] { return false; });
        CHECK_FALSE(admission.isOver);
    }

    setUserProxy("127.0.0.1:" + std::to_string(home.port()));
    office.stop();
    REQUIRE(tryUntil([&] { return admission.isOver; }));
    CHECK(admission.session == "4711");
    CHECK(questions.size() == 1);
}

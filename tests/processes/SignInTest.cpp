// A technician gets past the lock and the logon screen, and no secret that it takes lies about.

#include <algorithm>
#include <fstream>
#include <thread>

#include <catch2/catch.hpp>

#include "support/AnswerTimes.h"
#include "support/Contents.h"
#include "support/Customer.h"
#include "support/CustomerHand.h"
#include "support/SecretSearch.h"
#include "support/StoredCredentials.h"
#include "support/SupportSession.h"
#include "text/Base64.h"
#include "text/Text.h"

namespace {

constexpr auto service = "VeyradeskService.exe";
constexpr auto secret = "Zw\u00f6lf+Boxk\u00e4mpfer~7";
constexpr auto credentialKey = "Kj!Schl\u00fcssel/9Qx";

struct AwayCustomer : SupportSession {
    explicit AwayCustomer(const Installation::Arguments& arguments = {"-regsvc"})
        : SupportSession(arguments) {
        REQUIRE(isListedAs("arrived"));
        user = client.play("get user");
        user.pop_back();
        type("password " + user, {secret});
    }

    void type(const std::string& command, std::initializer_list<std::string> lines) const {
        const auto typed = client.machine().folder() / "typed";
        std::ofstream file(typed);
        for (const auto& line : lines) file << line << std::endl;
        client.play(command + " < " + typed.string());
        std::filesystem::remove(typed);
    }

    // With stored credentials.
    void restartSignedOut() const {
        client.play("shut-down");
        storeCredentials(client, user, secret);
        client.play("set sign-in-at-start no");
        client.play("restart");
        REQUIRE(says(R"("service_mode": true)"));
    }

    // A technician has the key to the password.
    void lockWithKey() const {
        type("vault " + user, {credentialKey, secret});
        client.play("lock");
        technician("pick-up 1 Anna");
        technician(R"(command 1 CheckVDKV4StoredCredentials {"credential":")" + std::string(credentialKey) +
                   "\"}");
        REQUIRE(says(R"("username": ")" + user + '"'));
    }

    // An administrator's, whose password the technician knows.
    void giveRights() const {
        technician(R"(command 1 ServiceModeRequest {"username":")" + user + R"(","password":")" + secret +
                   "\"}");
        REQUIRE(says(R"("service_mode": true)"));
    }

    bool isScreen(const std::string& state) const {
        return Installation::waitFor([&] { return contains(client.play("sessions"), state); });
    }

    // Where anybody could look: on the customer's computer, and at the service.
    void checkSecrets(const SecretSearch& search) const {
        // It would find what the store holds before it is encrypted.
        const auto units = text::toUtf16(L"Password=" + text::toWide(search.secret()) + L"...");
        REQUIRE(search.isIn(common::util::base64Encode(units.data(), units.size() * sizeof(char16_t))));
        int searched = 0;
        for (const auto& file : search.filesWith(client.machine().folder(), searched))
            FAIL_CHECK(file.string());
        CHECK(searched > 10);
        CHECK(search.commandLine() == "");
        CHECK_FALSE(search.isIn(backend.output()));
        for (const auto& event : backend.events()) CHECK_FALSE(search.isIn(event));
        for (const auto& event : backend.sessionEvents()) CHECK_FALSE(search.isIn(event));
    }

    std::string user;
};

} // namespace

TEST_CASE("Stored credentials open the screen for a session, which leaves it as it was") {
    const AwayCustomer session;
    const SecretSearch search(secret);
    const auto& client = session.client;
    session.restartSignedOut();
    REQUIRE(session.isScreen("logon screen"));

    session.technician("pick-up 1 Anna");
    CHECK(session.isScreen("active"));
    CHECK(session.says("AutologonStatus"));
    CHECK(contains(client.play("journal"), "Ctrl+Alt+Del"));
    session.checkSecrets(search);
    // A customer who is there to end it loses no work.
    const bool isCustomerThere = GENERATE(false, true);
    if (isCustomerThere) REQUIRE(customer::sees("system RemoteControlConnected Anna"));
    isCustomerThere ? void(customer::play("close")) : session.technician("end 1");
    CHECK(session.isScreen(isCustomerThere ? "locked" : "logon screen"));
    CHECK(session.hasEnded());
    CHECK(session.isRemoved());
}

TEST_CASE("A session that ends while its sign-in is under way leaves no open screen") {
    const AwayCustomer session;
    session.client.play("set credential-provider late");
    session.restartSignedOut();
    session.technician("pick-up 1 Anna");
    // From the first step of it to the open screen.
    std::this_thread::sleep_for(std::chrono::milliseconds(GENERATE(0, 700, 1200, 1600, 2400)));
    session.technician("end 1");
    CHECK(session.hasEnded());
    CHECK(session.isRemoved());
    CHECK(contains(session.client.play("sessions"), "logon screen"));
}

TEST_CASE("Who signs out during a session has not left it to stored credentials") {
    const AwayCustomer session;
    const auto& client = session.client;
    client.play("shut-down");
    storeCredentials(client, session.user, secret);
    client.play("restart");
    REQUIRE(customer::sees("connection there"));
    client.play("sign-out");
    REQUIRE(session.isScreen("logon screen"));
    session.technician("pick-up 1 Anna");
    std::this_thread::sleep_for(std::chrono::seconds(6));
    CHECK(session.isScreen("logon screen"));
}

TEST_CASE("A tools program that hangs keeps nobody waiting, at the end of the session either") {
    const AwayCustomer session;
    const auto& client = session.client;
    client.play("shut-down");
    storeCredentials(client, session.user, secret);
    installHangingTools(client);
    client.play("set sign-in-at-start no");
    client.play("restart");
    REQUIRE(session.says(R"("service_mode": true)"));
    session.technician("pick-up 1 Anna");
    REQUIRE(
        Installation::waitFor([&] { return contains(client.log(service, "srv"), "try to login with user"); },
                              std::chrono::seconds(90)));
    while (!contains(client.play("journal"), "Ctrl+Alt+Del")) session.technician("chat 1 /diag help");
    CHECK(contains(client.play("journal"), "VeyradeskProcessChecker.exe"));
    const auto times = answerTimes(session.backend.output());
    REQUIRE_FALSE(times.empty());
    CHECK(*std::max_element(times.begin(), times.end()) < 2000);

    // Now it hangs again, with the credentials.
    session.technician("end 1");
    CHECK(session.hasEnded());
    CHECK(session.isRemoved());
    CHECK(session.isScreen("logon screen"));
}

TEST_CASE("With a key the technician signs in, and no password on the way lies about") {
    const AwayCustomer session{Installation::Arguments{}};
    const auto& client = session.client;
    const SecretSearch search(secret), keySearch(credentialKey);
    session.technician("pick-up 1 Anna");
    REQUIRE(session.isListedAs("picked up"));

    // An administrator's name and password on the way to the service.
    session.giveRights();
    REQUIRE(session.isListedAs("picked up by Anna"));

    session.type("vault " + session.user, {credentialKey, secret});
    session.technician(R"(command 1 CheckVDKV4StoredCredentials {"credential":"wrong"})");
    CHECK(client.waitForLog(service, "Could not write V4 credentials to SafeStore", "srv"));
    session.technician(R"(command 1 CheckVDKV4StoredCredentials {"credential":")" +
                       std::string(credentialKey) + "\"}");
    CHECK(client.waitForLog(service, "V4 credentials successfully retrieved", "srv"));
    // Of the key nothing is left, and neither of a password that was for nothing.
    const auto process = client.waitForProcess(service);
    CHECK(Installation::waitFor([&] { return keySearch.inMemoryOf(process).empty(); },
                                std::chrono::seconds(10)));
    CHECK(keySearch.inMemoryOf(process) == "");
    client.play("lock");
    CHECK(session.says(R"("username": ")" + session.user + '"'));
    // Also a colleague's who takes over.
    session.technician("hand-over 1 Eve");
    session.technician("command 1 InjectVDKV4Credentials {}");
    CHECK(session.isScreen("active"));
    CHECK(session.says("Unlocked"));
    session.checkSecrets(search);
    session.checkSecrets(keySearch);
}

TEST_CASE("Who clicks twice to sign in leaves no screen open either") {
    const AwayCustomer session;
    session.lockWithKey();
    if (GENERATE(false, true)) {
        // Also where the customer has been faster, and leaves again.
        session.client.play("unlock");
        session.technician("command 1 InjectVDKV4Credentials {}");
        REQUIRE(session.client.waitForLog(service, "Initiating autologin", "srv"));
        session.client.play("lock");
    }
    const bool isOpenBetween = GENERATE(false, true);
    session.technician("command 1 InjectVDKV4Credentials {}");
    if (isOpenBetween) REQUIRE(session.isScreen("active"));
    session.technician("command 1 InjectVDKV4Credentials {}");
    REQUIRE(session.isScreen("active"));
    std::this_thread::sleep_for(std::chrono::seconds(3));
    session.technician("end 1");
    CHECK(session.hasEnded());
    CHECK(session.isRemoved());
    CHECK(contains(session.client.play("sessions"), "locked"));
}

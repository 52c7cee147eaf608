// The way to the servers is free again while a proxy's question is open, and nobody answers it: real
// processes, windows and proxies.

#include <catch2/catch.hpp>
#include <fstream>
#include <sstream>

#include "support/Built.h"
#include "support/HostPrograms.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/ScreenReader.h"
#include "support/StandIn.h"
#include "support/UserProxy.h"
#include "system/CredentialStorage.h"

namespace {

constexpr auto windows = "VeyradeskUi.exe";
// The text breaks off before the port number, so it matches whichever port the proxy listens on.
constexpr auto question = "label: Enter your proxy information. (127.0.0.1:";
// The line feed belongs to the constant: erasing it removes a whole line, and appending it writes
// a whole one.
constexpr auto password = "BasicAuth anna geheim\n";

// Starts it anew, and so ends all that goes through it.
void setAsking(ServerProcess& proxy, bool isAsking) {
    // Stopped before its file is rewritten, because the new configuration takes effect with the
    // start below.
    proxy.stop();
    const auto file = proxy.folder() / "configuration";
    std::stringstream text;
    text << std::ifstream(file).rdbuf();
    auto configuration = text.str();
    // The line is taken out in either case and put back only if wanted, so two calls with true
    // leave one such line, not two.
    if (const auto at = configuration.find(password); at != std::string::npos)
        configuration.erase(at, std::string(password).size());
    // The temporary stream closes at the end of this statement, so the text is written out before
    // the proxy starts and reads it.
    std::ofstream(file) << configuration << (isAsking ? password : "");
    proxy.start();
}

// A customer with a PIN, behind a proxy.
struct Office {
    explicit Office(bool isAsking) {
        setAsking(proxy, isAsking);
        client.install(built("bin/VeyradeskUi.exe"), windows);
        trustAuthority();
        setUserProxy("127.0.0.1:" + std::to_string(proxy.port()));
        servers.tell("open 123456");
        const auto address = servers.url();
        // The request goes to the real address, but names service.test as its host, with the same
        // port: an address that ends in :4433 gives the header service.test:4433. The answer
        // becomes the params.json that the client starts with.
        runOnHost("curl -skH 'Host: service.test" + address.substr(address.rfind(':')) + "' '" + address +
                  "/downloadApplet?pin=123456' -o '" + (client.folder() / "params.json").string() + "'");
        REQUIRE(client.waitForExit(client.start("VeyradeskService.exe")) == 0u);
        client.waitForProcess(windows);
        reader.start();
    }

    bool isListedAs(const std::string& state) const {
        return Installation::waitFor(
            [&] { return servers.tell("customers").find(state) != std::string::npos; });
    }
    bool isQuestionGone() const {
        return Installation::waitFor([&] { return reader.text().find(question) == std::string::npos; });
    }

    // Members are built in the order they are declared: the proxy is given the port of this one,
    // so this one must stand first.
    const ServerProcess next = startSquid("basic");
    ServerProcess proxy = startTinyproxy(next.port());
    const StandIn servers;
    const Installation client;
    const ScreenReader reader{windows};
    const MachineScreen screen;
};

} // namespace

TEST_CASE("A customer who types a proxy's password gets into the session without it, and types on") {
    Office office(true);
    REQUIRE(office.reader.reads(question));
    REQUIRE(office.reader.hasReadQuestion("text: Username:"));
    setAsking(office.proxy, false);
    // Each look types x, deletes it and types a, so the field is being edited while the connection
    // comes about. After three looks it holds "aaa".
    REQUIRE(Installation::waitFor([&] {
        runOnHost("xdotool key x BackSpace a");
        return office.servers.tell("customers").find("arrived") != std::string::npos;
    }));
    // Ctrl+A selects what the looks above have left in the field, so that the name replaces it.
    runOnHost("xdotool key ctrl+a type --delay 5 anna");
    runOnHost("xdotool key Tab type --delay 5 geheim");
    runOnHost("xdotool key Return");
    CHECK(office.isQuestionGone());
    std::wstring user, word;
    CHECK(Installation::waitFor([&] {
        const auto name =
            "com.Ostrel.Solvane.ProxyCredentials/Basic/127.0.0.1:" + std::to_string(office.proxy.port());
        // The braces widen the name character by character, which is right because it holds
        // nothing but ASCII.
        return common::credentialstorage::CredentialStorage().load({name.begin(), name.end()}, user, word);
    }));
    CHECK(user + L' ' + word == L"anna geheim");
}

TEST_CASE("A session comes back from behind a proxy's question that nobody has answered") {
    Office office(false);
    REQUIRE(office.isListedAs("arrived"));
    office.servers.tell("pick-up 1 Anna");
    // The restart cuts the session's connection, and the way back now leads to the question.
    setAsking(office.proxy, true);
    REQUIRE(office.reader.reads(question));
    setAsking(office.proxy, false);
    // Nobody has touched the keyboard, so this line can reach the window only if the client got
    // through by itself.
    office.servers.tell("chat 1 There you are.");
    CHECK(office.reader.reads("label: There you are."));
    CHECK(office.isQuestionGone());
}

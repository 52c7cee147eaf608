// What a customer with a PIN reads in networks that keep them from the servers: one client, real windows, and
// the network changes around it until it lets them through.

#include <catch2/catch.hpp>
#include <fstream>
#include <map>

#include "network/Hindrance.h"
#include "network/RawServer.h"
#include "support/Built.h"
#include "support/HostPrograms.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/ScreenReader.h"
#include "support/StandIn.h"
#include "support/UserProxy.h"

using network::Hindrance;

namespace {

constexpr auto windows = "VeyradeskUi.exe";

// The beginning of what the customer reads.
const std::map<Hindrance, std::string> texts = {
    {Hindrance::Network, "This computer has no internet connection."},
    {Hindrance::Proxy, "The proxy that leads to the internet does not answer."},
    {Hindrance::ProxyPassword, "The proxy that leads to the internet asks for your username"},
    {Hindrance::SignInPage, "This network wants you to sign in first."},
    {Hindrance::Blocked, "This network blocks the support service."},
    {Hindrance::Clock, "The date or time of this computer seems to be wrong"},
    {Hindrance::Certificate, "Someone else answers in place of the support service."},
    {Hindrance::Servers, "The support service does not answer."},
};

// A customer who starts the client for a service at this address.
struct Customer {
    void start(const std::string& address) {
        trustAuthority();
        client.install(built("bin/VeyradeskUi.exe"), windows);
        website = address;
        std::ofstream(client.folder() / "params.json")
            << R"({"PinCode":"123456","ChatEnabled":"1","WebsiteUrl":")" << address << R"("})";
        REQUIRE(client.waitForExit(client.start("VeyradeskService.exe")) == 0u);
        client.waitForProcess(windows);
        reader.start();
    }
    // As the latest word. Whoever looks for the fault hears the same.
    void readsOf(Hindrance hindrance) {
        INFO(toString(hindrance));
        CHECK(reader.reads("notification: " + texts.at(hindrance)));
        const auto told = outputOf(built("tools/reach") + " wss" + website.substr(5) + "/ 2>&1 < /dev/null");
        CHECK(told.find(toString(hindrance)) != std::string::npos);
    }

    const Installation client;
    const ScreenReader reader{windows};
    const MachineScreen screen;
    std::string website;
};

bool arrives(const StandIn& servers) {
    return Installation::waitFor(
        [&] { return servers.tell("customers").find("arrived") != std::string::npos; });
}

// Somebody at the service's address, who can become somebody else.
class Impostor {
public:
    void become(const std::string& text, const std::string& certificate = "service") {
        _server.stop();
        auto configuration = _original;
        for (const auto& [from, to] : {std::pair{std::string("/service."), '/' + certificate + '.'},
                                       std::pair{std::string("return 503;"), text}}) {
            for (auto at = configuration.find(from); at != configuration.npos;
                 at = configuration.find(from, at + to.size()))
                configuration.replace(at, from.size(), to);
        }
        std::ofstream(_server.folder() / "configuration") << configuration;
        _server.start();
    }
    void speakPlainly() {
        const auto secure = _original;
        _original.erase(_original.find(" ssl;"), 4);
        become("return 200 page;");
        _original = secure;
    }
    ServerProcess& server() { return _server; }
    std::string address() const { return "https://127.0.0.1:" + std::to_string(_server.port()); }

private:
    ServerProcess _server = startNginx("location / { return 503; }");
    std::string _original = outputOf("cat " + (_server.folder() / "configuration").string());
};

} // namespace

TEST_CASE("Who can't reach the servers reads what the matter is, and gets in once they can") {
    const StandIn servers;
    servers.tell("open 123456");
    Impostor impostor;
    impostor.server().stop();
    Customer customer;
    customer.start(impostor.address());
    customer.readsOf(Hindrance::Servers);
    // There is no session yet that could come back.
    CHECK(customer.reader.text().find("econnecting") == std::string::npos);
    impostor.become("default_type text/html; return 200 '<html>Welcome to our hotel!</html>';");
    customer.readsOf(Hindrance::SignInPage);
    impostor.become("return 403 '<html>Your company does not allow this.</html>';");
    customer.readsOf(Hindrance::Blocked);
    impostor.become("return 511;");
    customer.readsOf(Hindrance::SignInPage);
    impostor.become("return 503;", "expired");
    customer.readsOf(Hindrance::Clock);
    impostor.become("return 503;", "stranger");
    customer.readsOf(Hindrance::Certificate);
    impostor.speakPlainly();
    customer.readsOf(Hindrance::SignInPage);
    impostor.become("return 503;");
    customer.readsOf(Hindrance::Servers);
    impostor.become(
        "proxy_http_version 1.1; proxy_set_header Host $http_host; proxy_ssl_verify off;"
        "proxy_set_header Upgrade $http_upgrade; proxy_set_header Connection upgrade;"
        "proxy_pass " +
        servers.url() + ';');
    CHECK(arrives(servers));
}

TEST_CASE("Who can't get past a proxy reads why, and is asked for its password when they are ready") {
    const StandIn servers;
    servers.tell("open 123456");
    const auto address = servers.url();
    Customer customer;
    customer.start("https://service.test" + address.substr(address.rfind(':')));
    customer.readsOf(Hindrance::Network);

    const auto proxy = startSquid("basic");
    auto other = startTinyproxy(proxy.port());
    other.stop();
    setUserProxy("127.0.0.1:" + std::to_string(other.port()));
    customer.readsOf(Hindrance::Proxy);
    const auto meet = [&](const std::string& answer, Hindrance hindrance) {
        const RawServer raw([&](RawServer::Socket& socket) {
            RawServer::readHead(socket);
            RawServer::say(socket, "HTTP/1.1 " + answer + "\r\nContent-Length: 0\r\n\r\n");
        });
        setUserProxy("127.0.0.1:" + std::to_string(raw.port()));
        customer.readsOf(hindrance);
    };
    meet("302 Sign in\r\nLocation: http://hotel.test/", Hindrance::SignInPage);
    meet("403 Not here", Hindrance::Blocked);
    meet("504 Nobody there", Hindrance::Servers);

    setUserProxy("127.0.0.1:" + std::to_string(proxy.port()));
    customer.readsOf(Hindrance::ProxyPassword);
    const auto isAsked = [&] { return customer.reader.hasReadQuestion("text: Username:"); };
    const auto enter = [](const std::string& password) {
        runOnHost("xdotool type --delay 5 " + password);
        runOnHost("xdotool key Return");
    };
    REQUIRE(isAsked());
    runOnHost("xdotool key Escape");
    customer.reader.pressButton("Enter your proxy information.", "shift+Tab shift+Tab");
    REQUIRE(isAsked());
    runOnHost("xdotool type --delay 5 anna");
    runOnHost("xdotool key Tab");
    enter("falsch");
    REQUIRE(customer.reader.reads("Login failed with that username and password."));
    REQUIRE(customer.reader.hasReadQuestion("text: Password:"));
    enter("geheim");
    CHECK(arrives(servers));
}

TEST_CASE("Who waits for an answer that never comes reads that, too", "[.long]") {
    Impostor impostor;
    impostor.server().freeze();
    Customer customer;
    customer.start(impostor.address());
    customer.readsOf(Hindrance::Servers);
    const auto proxy = startSquid("basic");
    proxy.freeze();
    Customer behindProxy;
    setUserProxy("127.0.0.1:" + std::to_string(proxy.port()));
    behindProxy.start("https://service.test:1");
    behindProxy.readsOf(Hindrance::Proxy);
}

/*
 * Tests how the client gets through proxies: logging in, keeping passwords from the wrong
 * receiver, choosing between several proxies, and the relay that offers local ports to other
 * programs. Most tests set a proxy for the user, ask for an address on service.test and compare
 * the status, where 407 means that the proxy still wants a login. Passwords are entered under the
 * proxy's "host:port". Real proxies show that a login works; a RawServer plays those that refuse,
 * repeat themselves or have to be watched closely.
 */
#include <sys/resource.h>
#include <unistd.h>
#include <array>
#include <catch2/catch.hpp>

#include "NetworkClient.h"
#include "RawServer.h"
#include "network/proxy/NTLMAuthentication.h"
#include "network/proxy/NetworkConnectivity.h"
#include "network/proxy/ProxyAccount.h"
#include "network/proxy/ProxyPasswords.h"
#include "network/proxy/ProxyRelay.h"
#include "platform/machine/SessionChanges.h"
#include "platform/state/Sessions.h"
#include "support/ActAs.h"
#include "support/HostPrograms.h"
#include "support/LogLines.h"
#include "support/ServerProcess.h"
#include "support/UserProxy.h"
#include "system/CredentialStorage.h"

#ifdef __SANITIZE_ADDRESS__
// The library for NTLM never frees its objects from OpenSSL. The sanitizer needs whole stacks to recognise
// them.
extern "C" __attribute__((visibility("default"))) const char* __asan_default_options() {
    return "fast_unwind_on_malloc=0";
}
#endif

namespace {

// Works for a ServerProcess and a RawServer alike, as both have port(). The same text names the
// proxy in the user's settings and in the password store, so the two have to match.
template <typename Server>
std::string nameOf(const Server& proxy) {
    return "127.0.0.1:" + std::to_string(proxy.port());
}

// The address uses a name that only the proxies know.
std::string addressOf(const ServerProcess& server, const std::string& scheme = "https") {
    return scheme + "://service.test:" + std::to_string(server.port());
}

} // namespace

TEST_CASE("A proxy gets the customer's password, and a wrong one only once") {
    NetworkClient client;
    trustAuthority();
    const LogLines log;
    // The whole test runs once for each of the three logins, each time with its own proxy.
    const auto scheme = GENERATE("basic", "digest", "ntlm");
    CAPTURE(scheme);
    const auto proxy = startSquid(scheme);
    setUserProxy(nameOf(proxy));
    const auto server = startNginx("location / { return 200 $connection; }");
    const auto passwords = client.factory().GetNetworkConnectivity()->GetProxyPasswords();

    CHECK(client.ask(addressOf(server)).status == 407);
    passwords->enter(nameOf(proxy), {"anna", "falsch"});
    CHECK(client.ask(addressOf(server)).status == 407);
    // Counted after the wrong password has failed, so that only the requests of the next call are
    // added. A second try with the same password would add two instead of one.
    const auto requests = log.count("Sending HTTP CONNECT");
    CHECK(client.ask(addressOf(server)).status == 407);
    // The proxy has got one request without a password, to ask which login it wants.
    CHECK(log.count("Sending HTTP CONNECT") == requests + 1);

    // A newly entered password ends the refusal, without a new client or connection object.
    passwords->enter(nameOf(proxy), {"anna", "geheim"});
    const auto first = client.ask(addressOf(server));
    CHECK(first.status == 200);
    // The same connection number means that the tunnel, once open, is used again.
    CHECK(client.ask(addressOf(server)).body == first.body);
    CHECK(log.count("geheim") == 0);
    CHECK(log.count("YW5uYTpnZWhlaW0") == 0);
}

TEST_CASE("A service does not prove its own account to a proxy, which anybody may have set") {
    const TestMachine machine;
    const LogLines log;
    // With nobody signed in there is no user whose login could be taken, so only the account of
    // the service itself would be left.
    REQUIRE(platform::signOut(platform::consoleSession()->id));
    const ActAs service(platform::systemIdentity());
    const auto passwords = network::NetworkConnectivity().GetProxyPasswords();
    // Nothing listens on port 1 and nothing has to, since the login is used directly, without a
    // connection.
    network::NTLMAuthentication login(
        std::make_shared<network::ProxyAccount>(passwords, network::Proxy{"127.0.0.1", 1}));
    // An empty challenge is the proxy's first question, where a login with the account of the
    // running program could begin.
    login.ProcessChallenge({});
    CHECK_FALSE(login.CanAuthenticate());
    // This Windows function would create that login, so it must not even be called.
    CHECK(log.count("InitializeSecurityContext") == 0);
}

TEST_CASE(
    "A proxy gets no login of a user who signs in meanwhile, unless the computer has chosen the proxy") {
    using Case = std::tuple<bool, bool, bool>;
    // Three cases with two logins make six runs. The same user signing in again gets the login
    // through, another user does not, unless the proxy is the computer's own.
    const auto [isOther, isComputers, getsLogin] =
        GENERATE(values<Case>({{false, false, true}, {true, false, false}, {true, true, true}}));
    const std::string scheme = GENERATE("Basic realm=\"x\"", "NTLM");
    CAPTURE(isOther, isComputers, scheme);
    NetworkClient client;
    const LogLines log;
    const auto console = platform::consoleSession().value();
    const auto next = isOther ? platform::putAccount(L"other", false) : console.user.value();
    std::atomic<bool> isAnswered = false;
    // The user signs in between the request and the 407, so the change has happened before the
    // client can react to the question. If no second request comes, readHead throws at the end of
    // the connection and isAnswered stays false.
    const RawServer proxy([&, &scheme = scheme](RawServer::Socket& socket) {
        RawServer::readHead(socket);
        platform::signIn(next, false);
        RawServer::say(
            socket, "HTTP/1.1 407 Who?\r\nProxy-Authenticate: " + scheme + "\r\nContent-Length: 0\r\n\r\n");
        isAnswered = RawServer::readHead(socket).find("Proxy-Authorization") != std::string::npos;
    });

    common::credentialstorage::CredentialStorage storage;
    {
        // Stores the password as the user at the console. The block ends this role again before
        // the client starts to work.
        const ActAs user({next.sid, console.id, false});
        network::ProxyPasswords passwords(&storage);
        using Form = network::ProxyPasswords::Form;
        CHECK_FALSE(passwords.find({"127.0.0.1", proxy.port()}, scheme == "NTLM" ? Form::NTLM : Form::Basic)
                        .isComplete());
        passwords.enter(nameOf(proxy), {"anna", "geheim"});
    }
    // The environment variable stands for the computer's choice of a proxy, the other branch for
    // the user's. The cast is there since both branches need the same type, and setenv returns an
    // int.
    isComputers ? static_cast<void>(setenv("http_proxy", nameOf(proxy).c_str(), 1))
                : setUserProxy(nameOf(proxy));
    // Makes the client act as the service. The environment belongs to the whole process, so both
    // variables are removed again before the checks.
    setenv(platform::identityVariable.data(), toText(platform::systemIdentity()).c_str(), 1);
    const auto connectivity = client.factory().GetNetworkConnectivity();
    // Uses the same storage as above, so the client can find the password entered there.
    connectivity->SetProxyPasswords(std::make_shared<network::ProxyPasswords>(&storage));
    const auto found = connectivity->FindProxy("http://service.test/");
    REQUIRE(found.size() == 1);
    // Set the proxy directly, since other tests change the copy of the last user's settings at the same time.
    connectivity->SetProxy(found.front());
    // Comes after FindProxy, so the proxy has been found for the user who now leaves. From here
    // nobody is signed in until the proxy's own thread signs in the next user.
    REQUIRE(platform::signOut(console.id));
    const auto status = client.ask("http://service.test/").status;
    unsetenv(platform::identityVariable.data());
    unsetenv("http_proxy");

    CHECK(isAnswered == getsLogin);
    // No question for a password follows.
    CHECK(status != 407);
    // Basic needs only name and password. NTLM goes through the Windows function, and only where
    // the proxy may get a login.
    CHECK((log.count("InitializeSecurityContext") > 0) == (getsLogin && scheme == "NTLM"));
    CHECK(connectivity->GetHindrance() == network::Hindrance::Proxy);
}

TEST_CASE("A program in the place of a proxy gets no readable password") {
    NetworkClient client;
    trustAuthority();
    auto proxy = startSquid("digest");
    setUserProxy(nameOf(proxy));
    const auto server = startNginx("location / { return 200 $connection; }");
    const auto passwords = client.factory().GetNetworkConnectivity()->GetProxyPasswords();
    CHECK(client.ask(addressOf(server)).status == 407);
    passwords->enter(nameOf(proxy), {"anna", "geheim"});
    // The login has worked once, so the client has every reason to send it again when the program
    // takes the proxy's place.
    CHECK(client.ask(addressOf(server)).status == 200);
    // From here another program answers at the proxy's address. Digest sends a hash in place of
    // the password, and the client must not fall back to a readable form.
    makeThief(proxy);
    CHECK(client.ask(addressOf(server)).status == 407);
    CHECK(stolenBy(proxy).empty());
}

TEST_CASE(
    "A port of the relay accepts the client with its login, however many other programs connect to it") {
    const TestMachine machine;
    const auto proxy = startSquid("digest");
    const auto server = startNginx("location / { return 200 hello; }");
    const auto connectivity = std::make_shared<network::NetworkConnectivity>();
    const auto passwords = connectivity->GetProxyPasswords();
    network::ProxyRelay relay(connectivity);
    const auto relayPort = relay.portTo({{"127.0.0.1", proxy.port()}});
    boost::asio::io_context loop;
    std::vector<boost::asio::ip::tcp::socket> strangers;
    // The strangers connect and stay silent. The vector keeps all 300 connections open until the
    // end of the test, so the relay has to serve curl beside them.
    for (int i = 0; i < 300; ++i) {
        strangers.emplace_back(loop).connect({boost::asio::ip::address_v4::loopback(), relayPort});
    }
    const auto& [user, password] = relay.login();
    // curl writes the body and directly behind it the status of its CONNECT. "hello200" is thus a
    // page through an open tunnel, and "407" a refusal without a body.
    const auto ask = [&](const std::string& login) {
        return outputOf("curl -skm 20 -w '%{http_connect}' -x http://" + login +
                        "127.0.0.1:" + std::to_string(relayPort) + ' ' + addressOf(server));
    };
    CHECK(ask("") == "407");
    CHECK(ask(user + ":wrong@") == "407");
    // The relay's login is right here, but the proxy behind it has no password yet, so its 407
    // comes through.
    CHECK(ask(user + ':' + password + '@') == "407");
    passwords->enter(nameOf(proxy), {"anna", "geheim"});
    // The way to the server is open now, so this 407 can only come from the relay, which still
    // checks its own login.
    CHECK(ask(user + ":wrong@") == "407");
    CHECK(ask(user + ':' + password + '@') == "hello200");
}

// With a sanitizer this test can't run, since the sanitizer opens files itself.
#ifndef __SANITIZE_ADDRESS__
TEST_CASE("Without a free port the relay has no way to the servers, until there is one again") {
    const TestMachine machine;
    const auto connectivity = std::make_shared<network::NetworkConnectivity>();
    network::ProxyRelay relay(connectivity);
    // Gets a port while this is still possible, to see later that it survives the shortage.
    const auto known = relay.portTo({{"proxy.test", 1}});
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    // dup returns the lowest free descriptor, so all below it are in use. If it is 12, a limit of
    // 12 allows 0 to 11 and thus no new one, while the open ones go on working.
    const int next = dup(STDERR_FILENO);
    close(next);
    const rlimit none{static_cast<rlim_t>(next), files.rlim_max};
    setrlimit(RLIMIT_NOFILE, &none);
    const auto relayPort = relay.portTo({});
    // Restored before the checks, since these may need files themselves.
    setrlimit(RLIMIT_NOFILE, &files);
    CHECK(relayPort == 0);
    CHECK(connectivity->GetHindrance() == network::Hindrance::Proxy);
    // The same list of proxies gets the port it had before, and the next line shows that the
    // failure for the empty list was not remembered.
    CHECK(relay.portTo({{"proxy.test", 1}}) == known);
    CHECK(relay.portTo({}) != 0);
}
#endif

TEST_CASE("A proxy that closes the connection behind its question is answered on the next") {
    NetworkClient client;
    trustAuthority();
    const auto next = startSquid("basic");
    // The client only knows this proxy, which passes everything on to the one that asks for the
    // login. The password is therefore entered under the front one's name.
    const auto proxy = startTinyproxy(next.port());
    setUserProxy(nameOf(proxy));
    const auto server = startNginx("location / { return 200 hello; }");
    CHECK(client.ask(addressOf(server)).status == 407);
    client.factory().GetNetworkConnectivity()->GetProxyPasswords()->enter(nameOf(proxy), {"anna", "geheim"});
    CHECK(client.ask(addressOf(server)).body == "hello");
}

TEST_CASE("A proxy is answered again when only its question was too old, but not for ever") {
    // When the question was not too old, the second call sends 2 requests: one to be asked and one
    // with the login. When it was, the client answers again, but stops after 10 requests.
    const auto [isStale, expected] = GENERATE(table<bool, int>({{false, 2}, {true, 10}}));
    NetworkClient client;
    std::atomic<int> requests = 0;
    // Each question carries a new nonce, the number of the request, so a client that trusted
    // stale=true without a limit would go on for ever.
    const RawServer proxy([&, isStale = isStale](RawServer::Socket& socket) {
        while (true) {
            RawServer::readHead(socket);
            RawServer::say(socket, "HTTP/1.1 407 Who?\r\nProxy-Authenticate: Digest realm=\"x\", nonce=\"" +
                                       std::to_string(++requests) + "\", stale=" +
                                       (isStale ? "true" : "false") + "\r\nContent-Length: 0\r\n\r\n");
        }
    });
    setUserProxy("127.0.0.1:" + std::to_string(proxy.port()));
    CHECK(client.ask("http://service.test/").status == 407);
    client.factory().GetNetworkConnectivity()->GetProxyPasswords()->enter(nameOf(proxy), {"anna", "geheim"});
    CHECK(client.ask("http://service.test/").status == 407);
    CHECK(requests == 1 + expected);
    // Two connections carry all 3 or 11 requests, so repeated answers stay on the connection they
    // were asked on.
    CHECK(proxy.connections() == 2);
}

TEST_CASE("A service only avoids a proxy that belongs to the last user and refuses all connections") {
    NetworkClient client;
    const RawServer refusing([](RawServer::Socket& socket) {
        RawServer::readHead(socket);
        RawServer::say(socket, "HTTP/1.1 405 No\r\nContent-Length: 0\r\n\r\n");
    });
    // The proxy is either absent, as nothing listens on port 1, or it answers each request with
    // 405.
    const bool isGone = GENERATE(true, false);
    const RawServer server([](RawServer::Socket& socket) {
        RawServer::readHead(socket);
        RawServer::say(socket, "HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n");
    });
    setUserProxy("127.0.0.1:" + std::to_string(isGone ? 1 : refusing.port()));
    // Only the request runs as the service. The role ends with the call, so signing out below
    // happens under the test's own identity.
    const auto ask = [&] {
        const ActAs service(platform::systemIdentity());
        // This address also leads to this computer, but without the proxy.
        return client.ask("http://0.0.0.0:" + std::to_string(server.port())).status;
    };
    // While the user is signed in, the service keeps to the proxy, even if it leads nowhere. Only
    // after the sign-out may it go directly.
    CHECK(ask() != 200);
    REQUIRE(platform::signOut(platform::consoleSession()->id));
    CHECK(ask() == 200);
}

TEST_CASE(
    "A second proxy is for when the first does not let the client through, whatever it says or does not") {
    NetworkClient client;
    // The status may bring header lines with it, as "200 OK\r\nContent-Length: 0" does below.
    const auto answer = [](RawServer::Socket& socket, const std::string& status) {
        RawServer::readHead(socket);
        RawServer::say(socket, "HTTP/1.1 " + status + "\r\n\r\n");
    };
    const RawServer refusing([&](RawServer::Socket& socket) { answer(socket, "503 Closed"); });
    // The first answer opens the tunnel, the second is the server's answer through it.
    const RawServer next([&](RawServer::Socket& socket) {
        answer(socket, "200 Come in");
        answer(socket, "200 OK\r\nContent-Length: 0");
    });
    // The queue is full, so the system drops new connections. This looks like a dead line.
    boost::asio::ip::tcp::acceptor dead(client.loop(), {boost::asio::ip::address_v4::loopback(), 0});
    dead.listen(0);
    boost::asio::ip::tcp::socket only(client.loop());
    only.connect(dead.local_endpoint());
    // Four ways to fail: a closed port, a name that can't be resolved, a refusal with 503, and a
    // line on which nothing ever comes back.
    const auto first =
        std::array{std::string("127.0.0.1:1"), std::string("nowhere.invalid:1"), nameOf(refusing),
                   "127.0.0.1:" + std::to_string(dead.local_endpoint().port())}[GENERATE(0u, 1u, 2u, 3u)];
    CAPTURE(first);
    setUserProxy(first + ';' + nameOf(next));
    const auto start = std::chrono::steady_clock::now();
    CHECK(client.ask("http://service.test/").status == 200);
    // The silent proxy sets this limit: the client has to give it up long before the system would.
    CHECK(std::chrono::steady_clock::now() - start < std::chrono::seconds(5));
    // Now neither proxy lets the client through, so the request must fail.
    setUserProxy(nameOf(refusing) + ';' + first);
    CHECK(client.ask("http://service.test/").status != 200);
}

TEST_CASE("The way is the one that the user has set now") {
    NetworkClient client;
    const auto connectivity = client.factory().GetNetworkConnectivity();
    // Asks the same object anew each time, so every change below has to show without a restart.
    const auto proxy = [&] {
        const auto found = connectivity->FindProxy("https://service.test/");
        return found.empty() ? "" : found.front().name();
    };
    CHECK(proxy().empty());
    setUserProxy("proxy.test:3128");
    CHECK(proxy() == "proxy.test:3128");
    // The 0 switches the proxy off although its address is still given.
    setUserProxy("proxy.test:3128", 0);
    CHECK(proxy().empty());

    // A proxy set directly counts even while the user's own is switched off.
    connectivity->SetProxy({"own.test", 80});
    CHECK(proxy() == "own.test:80");
}

#include <atomic>
#include <catch2/catch.hpp>
#include <chrono>
#include <cstdlib>
#include <fstream>
#include <memory>
#include <optional>
#include <sstream>
#include <string>
#include <vector>

#include "NotingSocket.h"
#include "TestService.h"
#include "network/RawServer.h"
#include "network/proxy/NetworkConnectivityWindows.h"
#include "support/ActAs.h"
#include "support/Inbox.h"
#include "support/LogLines.h"
#include "support/TestPlatform.h"
#include "support/UserProxy.h"
#include "system/CredentialStorage.h"

namespace {

// A newly started client that uses the user's proxy.
struct Client : RunningPlatform, TestService {
    using RunningPlatform::RunningPlatform;
    // Uses a special name, since Qt uses no proxy for its own computer.
    std::string address(const std::string& path = "/") const {
        return TestService::address(path, "service.test");
    }
};

constexpr auto connected = "connected through a proxy";

std::string nameOf(const ServerProcess& proxy, const std::string& separator = ":") {
    return "127.0.0.1" + separator + std::to_string(proxy.port());
}

struct Request {
    explicit Request(Client& client, const std::string& host = "service.test")
        : query(client->createHttpQuery()) {
        query->setUrl(client.TestService::address("/hello", host));
        query->setErrorHandler([this](auto error) { result = toString(error); });
        query->setFinishedHandler([this](bool success) {
            if (success) result = query->responseText();
        });
        query->execute();
    }
    std::string result;
    QtOwned<IHttpQuery> query;
};

// Returns "well", or the error.
std::string attemptOfSocket(Client& client, const std::string& host) {
    NotingSocket socket(client);
    socket->open(client.TestService::address("/", host));
    const auto event = socket.next().front();
    return event.rfind("connected", 0) == 0 ? "well" : event;
}
std::string attemptOfQuery(Client& client, const std::string& host) {
    const Request request(client, host);
    client.runUntil([&] { return !request.result.empty(); });
    return request.result == "hello" ? "well" : request.result;
}

} // namespace

TEST_CASE("The customer is asked for the proxy's password once") {
    const LogLines log;
    const TestMachine machine;
    const auto proxy = startSquid(GENERATE("basic", "digest"));
    setUserProxy(nameOf(proxy));
    common::credentialstorage::CredentialStorage storage;
    const auto asks = "proxy " + nameOf(proxy) + " asks";
    {
        Client client(&storage);
        NotingSocket socket(client);
        socket->open(client.address());
        CHECK(socket.next(2) == Events{asks, "disconnected"});
        // While the question is open, there is no second one.
        socket->open(client.address());
        CHECK(socket.next() == Events{"disconnected"});

        socket->setProxyCredentials(nameOf(proxy), L"anna", L"falsch");
        socket->open(client.address());
        CHECK(socket.next(2) == Events{asks, "disconnected"});

        // This answer comes before the end of the refused attempt.
        socket->setProxyCredentials(nameOf(proxy), L"anna", L"auch falsch");
        socket->setProxyAuthenticationRequiredHandler([&](const auto&, auto) {
            socket->setProxyCredentials(nameOf(proxy), L"anna", L"geheim");
            socket->open(client.address());
        });
        socket->open(client.address());
        CHECK(socket.next() == Events{connected});
    }
    {
        // After the next start, the client knows the password, also for several connections at once.
        Client client(&storage);
        NotingSocket socket(client), other(client);
        const Request requests[] = {Request(client), Request(client), Request(client)};
        socket->open(client.address());
        other->open(client.address());
        CHECK(socket.next() == Events{connected});
        CHECK(other.next() == Events{connected});
        for (const auto& request : requests) {
            client.runUntil([&] { return !request.result.empty(); });
            CHECK(request.result == "hello");
        }
    }
    CHECK(log.count("geheim") == 0);
    CHECK(log.count("YW5uYTpnZWhlaW0") == 0);
}

TEST_CASE("Queries ask for the proxy's password too") {
    const TestMachine machine;
    const auto proxy = startSquid("basic");
    setUserProxy(nameOf(proxy));
    Client client(nullptr);
    Inbox<std::string> questions;
    client->setProxyCredentialsRequestHandler([&](const auto& text) { questions.put(text); });

    const auto sendFile = [&] {
        const auto path = machine.folder() / "sent";
        std::ofstream(path) << "bytes";
        std::string result;
        const auto query = client->createHttpQuery();
        query->setUrl(client.address("/hello"));
        query->setErrorHandler([&](auto error) { result = toString(error); });
        query->setFinishedHandler([&](bool success) { result += success ? "well" : ""; });
        query->transferFile(path.string());
        client.runUntil([&] { return !result.empty(); });
        return result;
    };
    CHECK(sendFile() == "ProxyAuthenticationRequiredError");
    CHECK(questions.waitFor(1).size() == 1);
    Request first(client), second(client);
    CHECK(client.runUntil([&] { return !first.result.empty() && !second.result.empty(); }));
    CHECK(first.result == "ProxyAuthenticationRequiredError");
    CHECK(second.result == "ProxyAuthenticationRequiredError");
    CHECK(questions.values() == Events{nameOf(proxy, " : ")});

    // A person needs some time to type, and the proxy answers the second query meanwhile.
    const auto typed = std::chrono::steady_clock::now() + std::chrono::milliseconds(500);
    CHECK(client.runUntil([&] { return std::chrono::steady_clock::now() > typed; }));
    client->getProxyAuthenticator()->setCredentials(nameOf(proxy), L"anna", L"geheim");
    Request third(client);
    CHECK(client.runUntil([&] { return !third.result.empty(); }));
    CHECK(third.result == "hello");

    // Files use separate connections, for which the customer is not asked again.
    const auto file = client->createHttpQuery();
    std::optional<bool> hasCome;
    file->setUrl(client.address("/hello"));
    file->setFinishedHandler([&](bool success) { hasCome = success; });
    file->downloadFile((machine.folder() / "file").string());
    CHECK(client.runUntil([&] { return hasCome.has_value(); }));
    CHECK(hasCome == true);
    CHECK(sendFile() == "well");
    CHECK(questions.values().size() == 1);
}

TEST_CASE("A file waits on the disk, and not in the memory, while a proxy passes nothing on") {
    const TestMachine machine;
    const auto server = startNginx("dav_methods PUT; client_max_body_size 0; root FOLDER;");
    const auto proxy = startSquid("basic");
    setUserProxy(nameOf(proxy));
    Client client(nullptr);
    client->getProxyAuthenticator()->setCredentials(nameOf(proxy), L"anna", L"geheim");
    std::string content;
    for (int i = 0; i < 10'000'000; ++i) content += std::to_string(i) + '\n';
    const auto path = machine.folder() / "file";
    std::ofstream(path) << content;

    const auto query = client->createHttpQuery();
    std::atomic<std::int64_t> sent = 0;
    std::optional<bool> hasArrived;
    query->setUrl("https://service.test:" + std::to_string(server.port()) + "/sent");
    query->setFinishedHandler([&](bool success) { hasArrived = success; });
    query->setUploadProgressHandler([&](const auto& progress) {
        if (sent == 0) proxy.freeze();
        sent = progress.transferredBytes;
    });
    query->transferFile(path.string());
    REQUIRE(client.runUntil([&] { return sent > 0; }));
    CHECK_FALSE(client.runUntil([&] { return sent > 40 << 20; }, std::chrono::seconds(3)));

    SECTION("until it goes on") {
        proxy.thaw();
        CHECK(client.runUntil([&] { return hasArrived.has_value(); }));
        CHECK(hasArrived == true);
        std::stringstream arrived;
        arrived << std::ifstream(server.folder() / "sent").rdbuf();
        CHECK((arrived.str() == content));
    }
    SECTION("until it is cancelled") {
        query->abort();
        CHECK(client.runUntil([&] { return hasArrived.has_value(); }, std::chrono::seconds(2)));
        CHECK(hasArrived == false);
    }
}

TEST_CASE("A proxy that asks only once does not keep the customer from another try") {
    const TestMachine machine;
    const auto next = startSquid("basic");
    const auto proxy = startTinyproxy(next.port());
    setUserProxy(nameOf(proxy));
    Client client(nullptr);
    const auto authenticator = client->getProxyAuthenticator();

    SECTION("a WebSocket's") {
        NotingSocket socket(client);
        const auto asks = "proxy " + nameOf(proxy) + " asks";
        socket->open(client.address());
        CHECK(socket.next(2) == Events{asks, "disconnected"});
        socket->setProxyCredentials(nameOf(proxy), L"anna", L"falsch");
        socket->open(client.address());
        CHECK(socket.next(2) == Events{asks, "disconnected"});
        socket->setProxyCredentials(nameOf(proxy), L"anna", L"geheim");
        socket->open(client.address());
        CHECK(socket.next() == Events{connected});
    }
    SECTION("a query's") {
        std::atomic<int> questions = 0;
        client->setProxyCredentialsRequestHandler([&](const auto&) { ++questions; });
        const auto ask = [&] {
            Request request(client);
            client.runUntil([&] { return !request.result.empty(); });
            return request.result;
        };
        CHECK(ask() != "hello");
        CHECK(questions == 1);
        authenticator->setCredentials(nameOf(proxy), L"anna", L"falsch");
        CHECK(ask() != "hello");
        CHECK(ask() != "hello");
        CHECK(questions == 2);
        authenticator->setCredentials(nameOf(proxy), L"anna", L"geheim");
        CHECK(ask() == "hello");
    }
}

TEST_CASE("A proxy's other troubles are no word about the password") {
    const TestMachine machine;
    const auto next = startSquid("basic");
    const auto proxy = startTinyproxy(next.port());
    setUserProxy(nameOf(proxy));
    Client client(nullptr);
    client->getProxyAuthenticator()->setCredentials(nameOf(proxy), L"anna", L"geheim");
    const auto [attempt, error] = GENERATE(table<decltype(&attemptOfSocket), std::string>(
        {{attemptOfSocket, "ProxyProtocolError"}, {attemptOfQuery, "UnknownNetworkError"}}));
    for (int i = 0; i < 3; ++i) CHECK(attempt(client, "away.test") == error);
    CHECK(attempt(client, "service.test") == "well");
}

TEST_CASE(
    "A client follows its user's settings from network to network, and gives each proxy its own password") {
    const TestMachine machine;
    Client client(nullptr);
    const auto attempt = GENERATE(attemptOfSocket, attemptOfQuery);
    const auto service = "service.test";
    CHECK(attempt(client, service) == "HostNotFoundError");
    for (int network = 0; network < 2; ++network) {
        const auto proxy = startSquid("basic");
        setUserProxy(nameOf(proxy));
        CHECK(attempt(client, service) != "well");
        client->getProxyAuthenticator()->setCredentials(nameOf(proxy), L"anna", L"geheim");
        CHECK(attempt(client, service) == "well");
    }
    CHECK(attempt(client, service) != "well");
    setUserProxy("", 0);
    CHECK(attempt(client, service) == "HostNotFoundError");
}

TEST_CASE("A password is for the proxy that has asked, in no form that is easier to read than then") {
    const TestMachine machine;
    auto proxy = startSquid("digest");
    setUserProxy(nameOf(proxy));
    const auto attempt = GENERATE(attemptOfSocket, attemptOfQuery);
    common::credentialstorage::CredentialStorage storage;
    {
        Client client(&storage);
        CHECK(attempt(client, "service.test") != "well");
        client->getProxyAuthenticator()->setCredentials(nameOf(proxy), L"anna", L"geheim");
        CHECK(attempt(client, "service.test") == "well");
        makeThief(proxy);
        CHECK(attempt(client, "service.test") != "well");
    }
    Client client(&storage);
    CHECK(attempt(client, "service.test") != "well");
    auto other = startSquid("basic");
    makeThief(other);
    setUserProxy(nameOf(other));
    CHECK(attempt(client, "service.test") != "well");
    CHECK(stolenBy(proxy) + stolenBy(other) == "");
    // The customer gives this new password to the new proxy.
    client->getProxyAuthenticator()->setCredentials(nameOf(other), L"bert", L"neu");
    CHECK(attempt(client, "service.test") == "well");
    CHECK(stolenBy(other) == "bert neu\n");
}

TEST_CASE("No server gets a password or an account, and the customer is not asked for one") {
    const auto [status, kind] = GENERATE(table<std::string, std::string>({{"401", "WWW"}, {"407", "Proxy"}}));
    const auto scheme = GENERATE("Basic realm=x", "Digest realm=x, nonce=y", "NTLM", "Negotiate");
    const bool isBehindProxy = GENERATE(false, true);
    CAPTURE(status, scheme, isBehindProxy);
    const TestMachine machine;
    const auto server = startNginx(
        "set $given $http_proxy_authorization$http_authorization;"
        "if ($given) { return 200 stolen; }"
        "location / { add_header " +
        kind + "-Authenticate '" + scheme + "' always; return " + status + "; }");
    const auto proxy = startSquid("basic");
    Client client(nullptr);
    std::atomic<int> questions = 0;
    client->setProxyCredentialsRequestHandler([&](const auto&) { ++questions; });
    if (isBehindProxy) {
        setUserProxy(nameOf(proxy));
        client->getProxyAuthenticator()->setCredentials(nameOf(proxy), L"anna", L"geheim");
    }
    const auto address = std::string("https://") + (isBehindProxy ? "service.test" : "localhost") + ":" +
                         std::to_string(server.port()) + "/";
    // The second query uses the connection of the first one.
    for (int i = 0; i < 2; ++i) {
        const auto query = client->createHttpQuery();
        std::optional<bool> success;
        query->setUrl(address);
        query->setFinishedHandler([&](bool result) { success = result; });
        query->execute();
        CHECK(client.runUntil([&] { return success.has_value(); }));
        CHECK(success == false);
    }
    NotingSocket socket(client);
    socket->open(address);
    CHECK(socket.next(2) == Events{"ConnectionRefusedError", "disconnected"});
    CHECK(questions == 0);
}

TEST_CASE("A customer who changes the proxy in place of an answer is asked again after changing back") {
    const TestMachine machine;
    const auto next = startSquid("basic");
    const auto asking = startTinyproxy(next.port());
    ServerProcess open = startOpenProxy(next.port());
    const Events question = {"proxy " + nameOf(asking) + " asks", "disconnected"};
    setUserProxy(nameOf(asking));
    Client client(nullptr);
    NotingSocket socket(client);
    socket->open(client.address());
    CHECK(socket.next(2) == question);

    // The proxy that asks for a password still exists.
    setUserProxy(nameOf(open));
    socket->open(client.address());
    CHECK(socket.next() == Events{connected});
    socket->close();
    CHECK(socket.next() == Events{"disconnected"});

    open.stop();
    setUserProxy(nameOf(asking));
    socket->open(client.address());
    CHECK(socket.next(2) == question);
}

TEST_CASE("Another proxy is another question, also while the first one's is open") {
    const TestMachine machine;
    std::unique_ptr<ServerProcess> proxy(new ServerProcess(startTinyproxy(1)));
    setUserProxy(nameOf(*proxy));
    Client client(nullptr);
    NotingSocket socket(client);
    socket->open(client.address());
    CHECK(socket.next(2) == Events{"proxy " + nameOf(*proxy) + " asks", "disconnected"});

    proxy.reset();
    socket->open(client.address());
    CHECK(socket.next(2) == Events{"ProxyProtocolError", "disconnected"});
    const auto other = startTinyproxy(1);
    setUserProxy(nameOf(other));
    socket->open(client.address());
    CHECK(socket.next(2) == Events{"proxy " + nameOf(other) + " asks", "disconnected"});
}

TEST_CASE("A proxy is found wherever and however it was set") {
    struct Case {
        std::string environment, exceptionsThere;
        std::string user, exceptions;
        std::string url;
        std::string proxy;
    };
    const std::string service = "https://service.test/", set = "proxy.test:3128";
    std::string manyStars;
    for (int i = 0; i < 30; ++i) manyStars += "*a";
    const auto [environment, exceptionsThere, user, exceptions, url, proxy] = GENERATE_COPY(values<Case>({
        {"", "", "", "", service, ""},
        {"", "", set, "", service, set},
        {"", "", "http://proxy.test:3128", "", service, set},
        {"", "", "http://proxy.test:3128/", "", service, set},
        {"", "", "proxy.test", "", service, "proxy.test:8080"},
        {"", "", "proxy.test:65536", "", service, ""},
        {"", "", ":", "", service, ""},
        {"", "", "socks=proxy.test:1080", "", service, ""},
        {"", "", "[fd77::2]:3131", "", service, "[fd77::2]:3131"},
        {"", "", "http=plain.test:80;https=proxy.test:3128", "", service, set},
        {"", "", "http=plain.test:80;https=http://proxy.test:3128", "", "wss://service.test/", set},
        {"", "", "http=plain.test:80; three.test:1", "", "http://service.test/",
         "plain.test:80 three.test:1"},
        {"", "", "http=plain.test:80;", "", service, ""},
        {"", "", set, "*.test", service, ""},
        {"", "", set, "10.*;Service.Test", service, ""},
        {"", "", set, "test;*.example;other*", service, set},
        {"", "", set, "s*v*ce.*t", service, ""},
        {"", "", set, manyStars + 'b', "https://" + std::string(60, 'a') + "/", set},
        {"", "", set, "<local>", "https://service/", ""},
        {"", "", set, "<local>", service, set},
        {"", "", set, "", "https://127.0.0.1/", ""},
        {"http://first.test:1234", "", set, "*.test", service, "first.test:1234"},
        {"http://anna:a%40b;=@first.test:1234/", "", "", "", service, "first.test:1234"},
        {"first.test:1234", "example,.test", set, "", service, ""},
        {"first.test:1234", "ice.test", set, "", service, "first.test:1234"},
    }));
    const bool isService = GENERATE(false, true);
    CAPTURE(environment, exceptionsThere, user, exceptions, url, isService);
    const TestMachine machine;
    if (!environment.empty()) setenv("https_proxy", environment.c_str(), 1);
    if (!exceptionsThere.empty()) setenv("no_proxy", exceptionsThere.c_str(), 1);
    if (!user.empty()) setUserProxy(user, 1, exceptions);
    std::optional<ActAs> asService;
    if (isService) asService.emplace(platform::systemIdentity());

    network::NetworkConnectivityWindows own;
    std::string found;
    for (const auto& each : own.FindProxy(url)) {
        found += (found.empty() ? "" : " ") + each.name();
        if (environment.find('@') != std::string::npos) CHECK(each.login.password == "a@b;=");
    }
    CHECK(found == proxy);
    unsetenv("https_proxy");
    unsetenv("no_proxy");
}

#include <sched.h>
#include <sys/mount.h>

#include <catch2/catch.hpp>
#include <fstream>

#include "NetworkClient.h"
#include "RawServer.h"
#include "network/proxy/INetworkConnectivity.h"
#include "network/proxy/SocketSignals.h"
#include "network/socket/ITCPSocket.h"
#include "platform/state/Settings.h"
#include "support/LogLines.h"
#include "support/ServerProcess.h"

using network::CBYTESubBuffer;
using network::ITCPSocket;
using Code = ITCPSocket::ErrorCode;

namespace {

CBYTESubBuffer toBuffer(const std::string& text) {
    return CBYTESubBuffer(toBytes(text));
}

struct Client : NetworkClient {
    Code connect(const std::string& host, std::uint16_t port, bool useTLS) {
        std::optional<Code> result;
        socket->Connect(host, port, useTLS, {}, [&](Code code) { result = code; });
        REQUIRE(runUntil([&] { return result.has_value(); }));
        return *result;
    }
    Code connectTo(const RawServer& server, bool useTLS = false) {
        const auto address = server.address();
        return connect("127.0.0.1",
                       static_cast<std::uint16_t>(std::stoi(address.substr(address.rfind(':') + 1))), useTLS);
    }
    std::string receive(std::uint32_t count) {
        std::optional<std::string> result;
        socket->Receive(count, [&](Code code, const CBYTESubBuffer& bytes) {
            result = code == Code::NoError ? std::string(bytes.data(), bytes.data() + bytes.length)
                                           : ToString(code);
        });
        REQUIRE(runUntil([&] { return result.has_value(); }));
        return *result;
    }

    const std::shared_ptr<ITCPSocket> socket = factory().CreateTCPSocket();
};

// Replaces the list of host names for this process. Returns false without the rights for it.
bool setHosts(const std::string& lines) {
    const auto file = std::filesystem::temp_directory_path() / ("hosts-" + std::to_string(getpid()));
    std::ofstream(file) << lines;
    const bool isSet = unshare(CLONE_NEWNS) == 0 &&
                       mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 &&
                       mount(file.c_str(), "/etc/hosts", nullptr, MS_BIND, nullptr) == 0;
    std::filesystem::remove(file);
    return isSet;
}

} // namespace

TEST_CASE("A server is accepted when a trusted authority has signed its certificate") {
    const auto [certificate, host, isTrusted, code, line] =
        GENERATE(table<std::string, std::string, bool, Code, std::string>({
            {"service", "localhost", true, Code::NoError, "Verifying /CN=localhost succeeds"},
            {"service", "127.0.0.1", true, Code::NoError, "Verifying /CN=localhost succeeds"},
            {"stranger", "localhost", true, Code::TlsHandshakeFailed, "Verifying /CN=elsewhere.test fails"},
            {"expired", "localhost", true, Code::TlsHandshakeFailed, "code 10: certificate has expired"},
            {"service", "localhost", false, Code::TlsHandshakeFailed, "Pre-verify error with /CN=localhost"},
        }));
    Client client;
    if (isTrusted) trustAuthority();
    const LogLines log;
    const auto server = startTlsServer(certificate);
    CHECK(client.connect(host, server.port(), true) == code);
    CHECK(log.count(line) == 1);
}

TEST_CASE("The next address is tried when one refuses, or leads nowhere") {
    static const bool areNamed = setHosts("127.0.0.2 several.test\n127.0.0.1 several.test\n");
    if (!areNamed) {
        WARN("names can't be played here");
        return;
    }
    Client client;
    const RawServer server([](RawServer::Socket& socket) { RawServer::say(socket, "hello"); }, "127.0.0.2");
    // The queue is full, so the system drops new connections. This looks like a dead line.
    boost::asio::ip::tcp::acceptor dead(client.loop());
    boost::asio::ip::tcp::socket only(client.loop());
    if (GENERATE(false, true)) {
        dead = {client.loop(), {boost::asio::ip::address_v4::loopback(), server.port()}};
        dead.listen(0);
        only.connect(dead.local_endpoint());
    }
    const auto start = std::chrono::steady_clock::now();
    CHECK(client.connect("several.test", server.port(), false) == Code::NoError);
    CHECK(std::chrono::steady_clock::now() - start < std::chrono::seconds(5));
    CHECK(client.receive(5) == "hello");
    CHECK(client.connect("nobody.test", server.port(), false) == Code::HostLookupFailed);
}

TEST_CASE("What is sent keeps its order, and fails together") {
    Client client;
    const std::string large(4 * 1024 * 1024, '.');
    std::string received(large.size() + 6, ' ');
    std::atomic<bool> isDone = false;
    const RawServer server([&](RawServer::Socket& socket) {
        boost::asio::read(socket, boost::asio::buffer(received));
        isDone = true;
    });
    REQUIRE(client.connectTo(server) == Code::NoError);
    auto& socket = *client.socket;
    std::vector<Code> results;
    const auto note = [&](Code code, std::size_t) { results.push_back(code); };
    socket.Send(toBuffer(large), [&](Code, std::size_t written) {
        CHECK(written == large.size());
        socket.Send(toBuffer("5"), note);
    });
    socket.Send(toBuffer("1"), note);
    socket.Send(toBuffer("6"), false, note);
    socket.Send({}, note);
    socket.Send(toBuffer("2"), note);
    socket.Send(toBuffer("34"), note);
    REQUIRE(client.runUntil([&] { return results.size() == 6 && isDone; }));
    CHECK(received.substr(large.size()) == "123456");
    CHECK(results == std::vector(6, Code::NoError));

    // The server has closed the connection.
    results.clear();
    for (int i = 0; i < 5; ++i) socket.Send(toBuffer(large), note);
    REQUIRE(client.runUntil([&] { return results.size() == 5; }));
    CHECK(results == std::vector(5, Code::WriteFailed));
}

TEST_CASE("A silent server does not block a socket for ever") {
    Client client;
    const LogLines log;
    std::atomic<bool> isOver = false;
    const RawServer server([&](RawServer::Socket&) {
        while (!isOver) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    });
    client.socket->SetTimeout(1000);
    SECTION("with its word") {
        CHECK(client.connectTo(server) == Code::NoError);
        CHECK(client.receive(1) == "ReadFailed");
    }
    SECTION("with the handshake") {
        trustAuthority();
        CHECK(client.connectTo(server, true) == Code::TlsHandshakeFailed);
    }
    SECTION("with taking what it gets") {
        CHECK(client.connectTo(server) == Code::NoError);
        std::optional<Code> result;
        client.socket->Send(toBuffer(std::string(64 * 1024 * 1024, '.')),
                            [&](Code code, std::size_t) { result = code; });
        client.runUntil([&] { return result.has_value(); });
        CHECK(result == Code::WriteFailed);
    }
    CHECK(log.count("Connection timed out") == 1);
    isOver = true;
}

TEST_CASE("Closing ends what is under way, and then tells") {
    Client client;
    std::vector<std::string> events;
    const auto note = [&](const std::string& name) {
        return [&events, name](Code code, const auto&...) { events.push_back(name + ToString(code)); };
    };
    client.socket->Close(note("closed without a connection "));
    const RawServer server([](RawServer::Socket& socket) { RawServer::readHead(socket); });
    REQUIRE(client.connectTo(server) == Code::NoError);
    client.socket->Receive(5, note("received "));
    client.socket->Close(note("closed "));
    client.runUntil([&] { return events.size() == 3; });
    CHECK(events == std::vector<std::string>{"closed without a connection NoError",
                                             "received ConnectionClosed", "closed NoError"});
    CHECK(client.receive(0).empty());
}

TEST_CASE("One word closes all sockets of a process") {
    Client client;
    std::atomic<int> requests = 0;
    const RawServer server([&](RawServer::Socket& socket) {
        RawServer::readHead(socket);
        ++requests;
        RawServer::readHead(socket);
    });
    REQUIRE(client.connectTo(server) == Code::NoError);
    std::optional<Code> received;
    client.socket->Receive(1, [&](Code code, const auto&) { received = code; });
    std::optional<network::HTTPStatusCode> answered;
    client.factory().GetHTTPConnection()->Submit(
        server.address(), [&](network::HTTPStatusCode status, const auto&) { answered = status; });
    client.runUntil([&] { return requests == 1; });
    client.factory().GetNetworkConnectivity()->GetSocketSignals().closeSockets();
    client.runUntil([&] { return received && answered; });
    CHECK(received == Code::ConnectionClosed);
    CHECK(answered == network::HTTPStatusCode::TransferFailed);
}

TEST_CASE("Without a network nothing is tried, and with one it goes on") {
    Client client;
    const RawServer server([](RawServer::Socket& socket) {
        while (true) {
            RawServer::readHead(socket);
            RawServer::say(socket, "HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok");
        }
    });
    CHECK(client.ask(server.address()).body == "ok");
    platform::setSetting("network", "off");
    // For this time after a success, the client does not check the network.
    client.runUntil([] { return false; }, std::chrono::seconds(5));
    CHECK(client.ask(server.address()).status == 3);
    CHECK(client.connectTo(server) == Code::NoNetwork);
    CHECK(client.receive(1) == "NoNetwork");
    std::optional<Code> sent;
    client.socket->Send(toBuffer("x"), [&](Code code, std::size_t) { sent = code; });
    CHECK(sent == Code::NoNetwork);
    platform::setSetting("network", "on");
    CHECK(client.ask(server.address()).body == "ok");
}

#include <openssl/sha.h>

#include <catch2/catch.hpp>

#include "NetworkClient.h"
#include "RawServer.h"
#include "network/proxy/INetworkConnectivity.h"
#include "network/proxy/ProxyPasswords.h"
#include "network/websocket/IWebSocket.h"
#include "support/LogLines.h"
#include "support/ServerProcess.h"
#include "support/UserProxy.h"
#include "text/Base64.h"

using namespace std::string_literals;
using Code = network::ITCPSocket::ErrorCode;

namespace {

ServerProcess startWebSocketServer() {
    return ServerProcess("/usr/bin/python3 FOLDER/configuration", R"(
import asyncio, websockets
async def serve(link):
    async for message in link:
        if message == b"text": await link.send("Gr\u00fc\u00dfe")
        elif message == b"parts": await link.send(["one", "two", "three"])
        elif message == b"ping":
            await (await link.ping(b"still there?"))
            await link.send("the pong came")
        elif message == b"goodbye": await link.close(1000, "enough")
        else: await link.send(message)
async def main():
    async with websockets.serve(serve, "127.0.0.1", PORT, max_size=None, compression=None): await asyncio.Future()
asyncio.run(main())
)");
}

struct Client : NetworkClient {
    unsigned open(const std::string& url) {
        std::optional<network::HTTPStatusCode> result;
        socket->Open(url, [&](network::HTTPStatusCode status, auto) { result = status; });
        REQUIRE(runUntil([&] { return result.has_value(); }));
        return static_cast<unsigned>(*result);
    }
    // Returns the payload, or the name of the error.
    std::string receive() {
        std::optional<std::string> result;
        socket->Receive([&](Code code, const network::Bytes& payload) {
            result = code == Code::NoError ? std::string(payload.begin(), payload.end()) : ToString(code);
        });
        REQUIRE(runUntil([&] { return result.has_value(); }));
        return *result;
    }
    std::string ask(const std::string& text) {
        socket->Send(toBytes(text), [](Code code) { CHECK(code == Code::NoError); });
        return receive();
    }

    const std::shared_ptr<network::IWebSocket> socket = factory().CreateWebSocket();
};

} // namespace

TEST_CASE("Frames of every kind and size go both ways, also through a proxy") {
    Client client;
    const auto server = startWebSocketServer();
    std::unique_ptr<ServerProcess> proxy;
    std::string host = "127.0.0.1";
    if (GENERATE(false, true)) {
        proxy.reset(new ServerProcess(startSquid("basic")));
        setUserProxy("127.0.0.1:" + std::to_string(proxy->port()));
        host = "service.test";
        CHECK(client.open("ws://service.test:" + std::to_string(server.port())) == 407);
        client.factory().GetNetworkConnectivity()->GetProxyPasswords()->enter(
            "127.0.0.1:" + std::to_string(proxy->port()), {"anna", "geheim"});
    }
    REQUIRE(client.open("ws://" + host + ':' + std::to_string(server.port())) == 101);
    for (const std::size_t size : {0, 1, 125, 126, 65535, 65536, 3'000'000}) {
        const std::string bytes(size, static_cast<char>(size));
        CHECK(client.ask(bytes) == bytes);
    }
    CHECK(client.ask("text") == "Grüße");
    CHECK(client.ask("parts") == "one");
    CHECK(client.receive() == "two");
    CHECK(client.receive() == "three");
    // The server ends the message with an empty frame.
    CHECK(client.receive().empty());
    CHECK(client.ask("ping") == "the pong came");
    if (GENERATE(false, true)) {
        CHECK(client.ask("goodbye") == "ConnectionClosed");
    } else {
        bool isSaid = false;
        client.socket->Close([&] { isSaid = true; });
        CHECK(client.receive() == "ConnectionClosed");
        CHECK(isSaid);
    }
}

TEST_CASE("A server that does not keep to the form is left") {
    struct Case {
        std::string frames;
        std::vector<std::string> received;
    };
    const auto [frames, received] = GENERATE(values<Case>({
        // These frames arrive together with the answer to the request.
        {"\x81\x03one\x82\x03two"s, {"one", "two", "ReadFailed"}},
        // This frame is masked, as only those of clients should be.
        {"\x82\x82\x01\x02\x03\x04\x60\x60"s, {"ab", "ReadFailed"}},
        {"\x83\x01x"s, {"ReadFailed"}},
        {"\x82\x7F\x00\x00\x00\x01\x00\x00\x00\x01x\x82\x01y"s, {"ReadFailed"}},
        {"\x89\x7E\x01\x00"s + std::string(256, 'x'), {"ReadFailed"}},
        {"\x82\x05two"s, {"ReadFailed"}},
        {"\x82"s, {"ReadFailed"}},
    }));
    const RawServer server([frames = frames](RawServer::Socket& socket) {
        const auto head = RawServer::readHead(socket);
        const auto key =
            head.substr(head.find("Sec-WebSocket-Key: ") + 19, 24) + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";
        unsigned char digest[20];
        SHA1(reinterpret_cast<const unsigned char*>(key.data()), key.size(), digest);
        RawServer::say(socket, "HTTP/1.1 101 Switching Protocols\r\nSec-WebSocket-Accept: " +
                                   conversion::Base64Encode(digest, sizeof(digest)) + "\r\n\r\n" + frames);
    });
    Client client;
    REQUIRE(client.open(server.address("ws")) == 101);
    CAPTURE(frames.substr(0, 20));
    for (const auto& expected : received) CHECK(client.receive() == expected);
    CHECK(client.receive() != "y");
}

TEST_CASE("A server with a wrong answer to the key is no WebSocket server") {
    const auto [answer, status, line] = GENERATE(table<std::string, unsigned, std::string>({
        {"HTTP/1.1 101 S\r\n\r\n", 400, "Missing header 'Sec-WebSocket-Accept'"},
        {"HTTP/1.1 101 S\r\nSec-WebSocket-Accept: x\r\n\r\n", 400,
         "Invalid value for header 'Sec-WebSocket-Accept'"},
        {"HTTP/1.1 200 OK\r\n\r\n", 200, "Unexpected HTTP status code 200"},
        {"nonsense\r\n", 0, "Unexpected HTTP status code 0"},
    }));
    const LogLines log;
    const RawServer server([answer = answer](RawServer::Socket& socket) {
        RawServer::readHead(socket);
        RawServer::say(socket, answer);
    });
    Client client;
    CHECK(client.open(server.address("ws")) == status);
    CHECK(log.count(line) == 1);
    CHECK(client.open("ws://") == 3);
}

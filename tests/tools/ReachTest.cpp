#include <catch2/catch.hpp>
#include <cstdio>
#include <fstream>
#include <sstream>

#include "support/Built.h"
#include "support/ServerProcess.h"
#include "support/TestMachine.h"
#include "support/UserProxy.h"

namespace {

struct Outcome {
    int status = -1;
    // The answer of the server, and the output of the program.
    std::string answer;
    std::string told;
};

Outcome reach(const std::string& address, const std::string& input, const ServerProcess& server) {
    const auto told = server.folder() / "told";
    const auto line =
        "printf '" + input + "' | " + built("tools/reach") + " '" + address + "' 2> '" + told.string() + '\'';
    Outcome outcome;
    std::FILE* const pipe = popen(line.c_str(), "r");
    REQUIRE(pipe);
    for (int c; (c = std::fgetc(pipe)) != EOF;) outcome.answer += static_cast<char>(c);
    outcome.status = pclose(pipe);
    std::ostringstream text;
    text << std::ifstream(told).rdbuf();
    outcome.told = text.str();
    return outcome;
}

} // namespace

TEST_CASE("A developer who looks for a fault sees each step to an address") {
    const TestMachine machine;
    trustAuthority();
    const auto proxy = startSquid("digest");
    setUserProxy("127.0.0.1:" + std::to_string(proxy.port()));
    const auto server = startNginx("location /old { return 301 /new; } location /new { return 200 hello; }");
    const auto address = "https://service.test:" + std::to_string(server.port()) + "/old";
    const auto outcome = reach(address, "anna\\ngeheim\\n", server);
    CHECK(outcome.status == 0);
    CHECK(outcome.answer == "hello");
    const std::string steps[] = {
        "Proxy: 127.0.0.1:" + std::to_string(proxy.port()),
        "Connecting to 127.0.0.1",
        "Authentication method: Digest",
        "The proxy asks for a user",
        "Verifying /CN=localhost succeeds",
        "301 Moved Permanently",
        "Content-Type: text/plain",
        "The server answers with status 200.",
    };
    std::size_t at = 0;
    for (const auto& step : steps) {
        INFO(step << " in\n" << outcome.told);
        at = outcome.told.find(step, at);
        REQUIRE(at != std::string::npos);
    }
    CHECK(outcome.told.find("geheim") == std::string::npos);

    const auto without = reach("service.test", "", server);
    CHECK(without.status != 0);
    CHECK(without.told.find("This is no address") != std::string::npos);
}

TEST_CASE("Lines pass both ways over a WebSocket") {
    const TestMachine machine;
    trustAuthority();
    const ServerProcess server("/usr/bin/python3 FOLDER/configuration", R"(
import asyncio, ssl, websockets
tls = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
tls.load_cert_chain(")" + built("authority/service.crt") + R"(", ")" + built("authority/service.key") +
                                                                            R"(")
async def serve(link):
    async for message in link: await link.send(message.upper())
async def main():
    async with websockets.serve(serve, "127.0.0.1", PORT, ssl=tls): await asyncio.Future()
asyncio.run(main())
)");
    const auto outcome = reach("wss://127.0.0.1:" + std::to_string(server.port()), "one\\ntwo\\n", server);
    CAPTURE(outcome.told);
    CHECK(outcome.status == 0);
    CHECK(outcome.answer == "ONE\nTWO\n");
}

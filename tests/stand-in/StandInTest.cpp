#include "support/StandIn.h"

#include <catch2/catch.hpp>
#include <cstdio>
#include <fstream>

#include "deployment/Settings.h"
#include "support/Built.h"

namespace {

// Returns the output of a shell command, with its errors.
std::string run(const std::string& command) {
    std::FILE* const pipe = popen(("{ " + command + "\n} 2>&1").c_str(), "r");
    REQUIRE(pipe);
    std::string output;
    for (int c; (c = std::fgetc(pipe)) != EOF;) output += static_cast<char>(c);
    pclose(pipe);
    return output;
}

std::string curl(const std::string& arguments) {
    return run("curl --silent --show-error --max-time 60 --cacert " + built("authority/authority.crt") + " " +
               arguments);
}

// Runs a client in Python that only knows the standard of WebSockets.
std::string play(const StandIn& service, const std::string& script) {
    const std::string prelude = R"(
import json, os, socket, struct, sys
port = int(sys.argv[1])
def connect():
    return socket.create_connection(("127.0.0.1", port), 60)
def read(client, size):
    data = b""
    while len(data) < size:
        piece = client.recv(size - len(data))
        if not piece: raise EOFError
        data += piece
    return data
def answer(client): # to a request: the status line, and the body
    head = b""
    while not head.endswith(b"\r\n\r\n"): head += read(client, 1)
    fields = head.decode().lower().split("content-length: ")
    body = read(client, int(fields[1].split("\r\n")[0])) if len(fields) > 1 else b""
    return head.decode().split("\r\n")[0], body.decode()
def ask(client, path, fields="", method="GET", body=""):
    client.sendall((method + " " + path + " HTTP/1.1\r\nHost: 127.0.0.1:" + sys.argv[1] + "\r\n" + fields +
                    "Content-Length: " + str(len(body)) + "\r\n\r\n" + body).encode())
    return answer(client)
upgrade = ("Upgrade: websocket\r\nConnection: Upgrade\r\nSec-WebSocket-Version: 13\r\n"
           "Sec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==\r\n")
def link(path):
    client = connect()
    status, _ = ask(client, path, upgrade)
    assert status == "HTTP/1.1 101 Switching Protocols", status
    return client
def send(client, kind, data):
    mask = os.urandom(4)
    masked = bytes(byte ^ mask[i % 4] for i, byte in enumerate(data))
    client.sendall(bytes([0x80 | kind, 0x80 | len(data)]) + mask + masked)
def receive(client):
    kind, size = read(client, 2)
    return kind & 15, read(client, size)
def tell(command):
    return ask(connect(), "/control/", method="POST", body=command)[1].strip()
)";
    return run("python3 - " + service.url().substr(service.url().rfind(':') + 1) + " <<'END'\n" + prelude +
               script + "\nEND");
}

} // namespace

TEST_CASE("Downloads have the name, the size and the bytes that were asked for") {
    const StandIn service;
    const auto folder = run("mktemp -d | tr -d '\\n'");
    curl("--remote-name --remote-header-name --output-dir " + folder + " '" + service.url() +
         "/download/client%20setup.exe?size=3000000'");
    std::ifstream file(folder + "/client setup.exe", std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    run("rm -r " + folder);

    REQUIRE(bytes.size() == 3'000'000);
    std::size_t wrong = 0;
    for (std::size_t i = 0; i < bytes.size(); ++i) wrong += bytes[i] != static_cast<char>(i % 251);
    CHECK(wrong == 0);
    CHECK(curl("--head " + service.url() + "/download/x?size=1000000000000")
              .find("Content-Length: 1000000000000") != std::string::npos);
    CHECK(curl(service.url() + "/download/x?size=much") == "Ask for /download/NAME?size=BYTES.\n");
}

TEST_CASE("Log batches with the right key arrive as they were sent") {
    const StandIn service;
    const auto post = [&](const std::string& key, const std::string& body) {
        return curl("--write-out %{http_code} --output /dev/null --header 'Authorization: API-KEY " + key +
                    "' --data-binary '" + body + "' " + service.url() + "/api/sendEventsV2");
    };
    const std::string key = deployment::monitoringApiKey;
    // A parser would change these texts: a long number, a repeated member, an escaped line break.
    const std::string first = R"({"n": 12345678901234567890.10, "n": 1, "m": {"events": [{}]}})";
    const std::string second = R"({"message": "}\n]"})";
    CHECK(post(key, R"({"Records": {"x": [{}], "events": [)" + first + ",\n" + second +
                        R"(], "y": {"events": [{}]}}})") == "202");
    CHECK(post(key, R"({"Records": {"events": []}})") == "202");
    CHECK(service.events() == std::vector<std::string>{first, second});
    CHECK(service.batches().size() == 2);

    CHECK(post("wrong", R"({"Records": {"events": []}})") == "403");
    for (const auto* const body : {"", "{}", R"({"events": [{}]})", R"({"Records": {"events": [1]}})",
                                   R"({"Records": {"events": [[]]}})", R"({"Records": {"events": [{}]})"}) {
        CAPTURE(body);
        CHECK(post(key, body) == "400");
    }
    CHECK(post(key, "'\"$(head -c 100000 /dev/zero | tr '\\0' '[')\"'") == "400");
    CHECK(service.batches().size() == 2);
    CHECK(service.output().find(key) == std::string::npos);
}

TEST_CASE("Crash reports arrive whole, and their token stays out of the output") {
    const StandIn service;
    const auto url = service.url() + "/api/dump?token=";
    const std::string token = deployment::monitoringToken;
    CHECK(curl("--form version=5.11 --form 'log=line;filename=a.log' '" + url + token + "'") == "1");
    CHECK(curl("--form version=5.11 '" + url + "wrong'") == "The token is wrong.\n");
    const auto reports = service.crashReports();
    REQUIRE(reports.size() == 1);
    CHECK(reports[0].rfind("MIME-Version: 1.0\r\nContent-Type: multipart/form-data; boundary=", 0) == 0);
    CHECK(reports[0].find("name=\"version\"\r\n\r\n5.11\r\n") != std::string::npos);
    CHECK(service.output().find("/api/dump?token=***") != std::string::npos);
    CHECK(service.output().find(token) == std::string::npos);
}

TEST_CASE("Links take and send messages, and answer pings unless the service is silent") {
    const StandIn service(StandIn::Security::None);
    CHECK(play(service, R"(
a, b = link("/agent?token=secret"), link("/")
print(tell("links"))
send(a, 9, b"still there?")
print(receive(a))
tell("send all good morning")
print(receive(a), receive(b))
tell("send-bytes 2 00ff")
print(receive(b))
tell("echo")
send(a, 2, b"\0\1")
send(a, 1, b"text")
print(receive(a), receive(a))

tell("silent")
send(a, 9, b"and now?")
a.settimeout(0.2)
try: receive(a)
except TimeoutError: print("silence")
a.settimeout(60)
tell("back")
print(receive(a))

print(tell("close 1"))
print(receive(a))
tell("cut")
try: receive(b)
except (EOFError, ConnectionError): print("cut")
)") == R"(1 /agent?token=***
2 /
(10, b'still there?')
(1, b'good morning') (1, b'good morning')
(2, b'\x00\xff')
(2, b'\x00\x01') (1, b'text')
silence
(10, b'and now?')
closing 1 link
(8, b'\x03\xe9')
cut
)");
}

TEST_CASE("The service can be told to answer anything, late, or not to take connections") {
    const StandIn service(StandIn::Security::None);
    // The connection stays open after a refusal, also when the client wanted a WebSocket.
    CHECK(play(service, R"(
client = connect()
tell("answer 403")
print(ask(client, "/", upgrade)[0])
tell("answer 503")
print(ask(client, "/", upgrade)[0])
tell("answer 503 close")
print(ask(client, "/nothing")[0], client.recv(1))
tell("back")
print(ask(connect(), "/nothing")[0])
)") == R"(HTTP/1.1 403 Forbidden
HTTP/1.1 503 Service Unavailable
HTTP/1.1 503 Service Unavailable b''
HTTP/1.1 404 Not Found
)");

    service.tell("late 300");
    CHECK(curl("--max-time 0.2 " + service.url() + "/nothing").find("timed out") != std::string::npos);
    CHECK(curl(service.url() + "/nothing") == "There is nothing here.\n");
    service.tell("refuse");
    CHECK(curl(service.url() + "/nothing").find("Couldn't connect") != std::string::npos);
    service.tell("back");
    CHECK(curl(service.url() + "/nothing") == "There is nothing here.\n");
    service.tell("refuse 1");
    CHECK(curl("--retry 60 --retry-delay 1 --retry-connrefused " + service.url() + "/nothing")
              .find("There is nothing here.\n") != std::string::npos);
    CHECK_THROWS_WITH(service.tell("answer 99"), Catch::Contains("a number from 200 to 599"));
    CHECK_THROWS_WITH(service.tell("dance"), Catch::Contains("there is no command \"dance\""));
}

TEST_CASE("The technician's page answers to this computer's own browser and to no other page in it") {
    const StandIn service;
    CHECK(play(service, R"(
def status(method, path, fields="", host=None):
    client = connect()
    client.sendall((method + " " + path + " HTTP/1.1\r\nHost: " + (host or own) + "\r\n" + fields +
                    "Content-Length: 4\r\n\r\nhelp").encode())
    return answer(client)[0].split()[1]
own = "127.0.0.1:" + sys.argv[1]
stranger, ours = "Origin: http://127.0.0.1:1\r\n", "Origin: http://" + own + "\r\n"
for path in "/", "/page/service.js":
    print(path, status("GET", path), status("GET", path, host="evil.test:" + sys.argv[1]), status("POST", path))
print("commands", status("POST", "/control/"), status("POST", "/control/", ours),
      status("POST", "/control/", stranger), status("POST", "/control/", "Origin: null\r\n"),
      status("POST", "/control/", host="evil.test:" + sys.argv[1]), status("GET", "/control/"))
print("events", status("GET", "/page/events", upgrade + ours), status("GET", "/page/events", upgrade + stranger))
print("files", *(status("GET", "/page/" + name) for name in
                 ("../page/service.js", "%2e%2e/page/service.js", "/etc/passwd", "missing.js", ".hidden.js", "")))

page = connect()
ask(page, "/page/events", upgrade + ours)
def event(name): # the next of that name, as the page gets it
    kind, size = read(page, 2)
    it = json.loads(read(page, size if size < 126 else struct.unpack(">H", read(page, 2))[0]))
    return it if it["event"] == name else event(name)
print(event("servers")["silent"])
tell("silent")
arrival = event("arrival")
print(arrival["what"], arrival["name"], event("servers")["silent"])
)") == R"(/ 200 403 405
/page/service.js 200 403 405
commands 200 200 403 403 403 405
events 101 403
files 404 404 404 404 404 200
False
command silent True
)");
}

TEST_CASE("No client can bring the service down") {
    const StandIn service;
    const auto address = service.url().substr(std::string("https://").size());
    CHECK(run("printf 'no\\001request\\r\\n\\r\\n' | timeout 60 openssl s_client -quiet -verify_quiet "
              "-CAfile " +
              built("authority/authority.crt") + " -connect " + address)
              .find("This is no HTTP request.") != std::string::npos);
    CHECK(curl("http://" + address + "/nothing") == "This port speaks TLS.\n");
    // Sends garbage before, in and after TLS. Some clients stop in the middle, some send nothing, and a
    // thousand connect at once.
    CHECK(play(service, R"(
import ssl
context = ssl._create_unverified_context()
def secure(): return context.wrap_socket(connect())
for size in range(0, 2000, 50):
    connect().sendall(b"\x16\x03\x01" + os.urandom(size))
    connect().sendall(os.urandom(size))
    secure().sendall(os.urandom(size))
    secure().sendall(b"POST /api/sendEventsV2 HTTP/1.1\r\nContent-Length: 9999\r\n\r\n" + b"x" * size)
    client = secure()
    client.sendall(("GET / HTTP/1.1\r\nHost: here\r\n" + upgrade + "\r\n").encode() + os.urandom(size))
secure().sendall(b"GET /download/x?size=1000000000 HTTP/1.1\r\n\r\n")
silent = [connect() for _ in range(900)]
client = secure()
print(ask(client, "/")[0])
)") == "HTTP/1.1 404 Not Found\n");
    CHECK(service.tell("status") == "links: 0\nlog batches: 0\nevents: 0\ncrash reports: 0\n");
}

TEST_CASE("The service takes commands from its input, and ends with it") {
    const auto output = run("printf 'late 5\\nstatus\\n' | " + built("tools/service") +
                            " --port 0 --end-with-input; echo \"ended with $?\"");
    CHECK(output.find("\nanswers after 5 ms\nanswers after 5 ms\nlinks: 0\n") != std::string::npos);
    CHECK(output.find("\nended with 0\n") != std::string::npos);
}

TEST_CASE("The service ends in order while the technician's page shows a machine") {
    CHECK(run("python3 - " + built("tools/service") + R"PY( <<'END'
import socket, subprocess, sys, tempfile
with tempfile.TemporaryDirectory() as machine:
    service = subprocess.Popen([sys.argv[1], "--port", "0", "--end-with-input", "--machine", machine],
                               stdin=subprocess.PIPE, stdout=subprocess.PIPE, stderr=subprocess.STDOUT, text=True)
    port = service.stdout.readline().split("127.0.0.1:")[1].split(";")[0]
    page = socket.create_connection(("127.0.0.1", int(port)), 60)
    page.sendall(("GET /page/events HTTP/1.1\r\nHost: 127.0.0.1:" + port + "\r\nOrigin: http://127.0.0.1:" + port +
                  "\r\nUpgrade: websocket\r\nConnection: Upgrade\r\nSec-WebSocket-Version: 13\r\n"
                  "Sec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==\r\n\r\n").encode())
    assert b"101" in page.recv(65536) and page.recv(1)
    service.stdin.close()
    print(service.wait(60))
END
)PY") == "0\n");
}

TEST_CASE("Two services on one computer take a port each") {
    const auto output =
        run("for i in 1 2; do sleep 1 | " + built("tools/service") + " --end-with-input & done; wait");
    const std::string address = "https://127.0.0.1:";
    const auto first = output.find(address), second = output.rfind(address);
    REQUIRE(first != second);
    CHECK(output.substr(first, address.size() + 5) != output.substr(second, address.size() + 5));
}

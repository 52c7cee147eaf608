// Support sessions with a client that only knows the numbers of the protocol.

#include <catch2/catch.hpp>
#include <cstdio>

#include "support/Built.h"
#include "support/ServerProcess.h"

namespace {

// Plays a client, and returns its output with the errors. "start()" restarts the servers.
std::string play(const std::string& script) {
    const std::string prelude = R"(
import os, subprocess, sys, tempfile
sys.path.insert(0, os.environ["SCRIPTS"])
from session_client import *

folder = tempfile.TemporaryDirectory()
running = None
def start():
    global running
    if running: running.kill(); running.wait()
    running = subprocess.Popen(["setpriv", "--pdeathsig", "KILL", os.environ["SERVICE"], "--port", "0", "--plain",
                                "--keep", folder.name], stdout=subprocess.PIPE,
                               stderr=subprocess.DEVNULL, text=True)
    return Service(int(running.stdout.readline().split("127.0.0.1:")[1].split(";")[0]))
)";
    const auto command = "SCRIPTS=" + built("tests/scripts") + " SERVICE=" + built("tools/service") +
                         " /usr/bin/python3 -B - 2>&1 <<'END'\n" + prelude + script + "\nrunning.kill()\nEND";
    std::FILE* const pipe = popen(command.c_str(), "r");
    REQUIRE(pipe);
    std::string output;
    for (int c; (c = std::fgetc(pipe)) != EOF;) output += static_cast<char>(c);
    pclose(pipe);
    return output;
}

} // namespace

TEST_CASE("A client gets into its session with a PIN, and hears everything when it comes back") {
    CHECK(play(R"(
service = start()
print(service.tell("open 735918264").split()[:4])
print(service.admit("123456789"))
way = service.admit("735918264")
print(way["WebsocketUrl"] == f"ws://127.0.0.1:{service.port}/session",
      way == service.admit("735918264", "//Applet/api/Sessions/v1/InitPrivateSession"))
print(sorted(json.loads(service.ask("/downloadApplet?pin=735918264"))))
link = json.loads(service.ask("/downloadApplet?session=" + way["SessionId"]))
print(link["SessionId"] == way["SessionId"], link["WebsocketUrl"] == way["WebsocketUrl"], "PinCode" in link)

client = Client(service, way["SessionId"])
def accept(client):
    payload, accepted = client.receive()
    assert payload == 2, payload
    return [(event.number(3, "B"), event.text(0)) for event in accepted.tables(1)]
print(accept(client))
client.send(1, {})
print(client.receive()[0])

service.tell("pick-up 1 Robin")
print(client.next_event()[1].text(0), client.next_event()[1].number(0, "B"))
client.event(7, {0: "Guten Tag! 🌞"})
kind, chat = client.next_event()
print(kind, chat.number(0, "h"), chat.text(1))
service.tell("chat 1 Hello\nAnna")
kind, chat = client.next_event()
print(kind, chat.number(0, "h"), repr(chat.text(1)), chat.text(2))

# It was killed while it wrote.
with open(folder.name + "/sessions/1", "a") as file: file.write('{"id": "1-6", "ti')
service = start()
print(service.tell("customers"), end="")
client = Client(service, way["SessionId"])
print(accept(client))
second = Client(service, way["SessionId"])
accept(second)
try: client.receive()
except EOFError: print("the first one has to go")

service.tell("end 1")
kind, end = second.next_event()
print(kind, end.number(0, "h"))
print(Client(service, way["SessionId"]).receive()[0], Client(service, "unknown").receive()[0], service.admit("735918264"))
)") == R"(['session', '1', 'PIN', '735918264']
404
True True
['BaseUrl', 'ChatEnabled', 'ChatUrl', 'FileTransferUrl', 'MonitoringToken', 'PinCode', 'SessionType', 'WebsiteUrl']
True True False
[(2, '1-1')]
1
Robin 1
10 0 Guten Tag! 🌞
10 1 'Hello\nAnna' Robin
1 picked up by Robin, away, PIN 735918264
[(2, '1-1'), (3, '1-2'), (15, '1-3'), (10, '1-4'), (10, '1-5')]
the first one has to go
4 1
3 3 404
)");
}

TEST_CASE("The technician asks, helps, and hears what the customer does") {
    CHECK(play(R"(
service = start()
service.tell("open 735918264")
client = Client(service, service.admit("735918264")["SessionId"])
client.receive()

def asked():
    payload, command = client.receive()
    return payload, command.number(0, "B"), command.table(1).text(0)
service.tell("ask 1 Robin")
print("asked", asked())
client.status(22, {})
service.tell("pick-up 1 Robin")
print("helps", client.next_event()[0])
# The customer has allowed it: the screen is shared, for remote control.
kind, access = client.next_event()
print("shares", kind, access.number(0, "B"), access.table(1).table(0).number(1, "h"), access.number(2, "h"))
# The answer may cross the pick-up.
for answer in {0: byte(1)}, {}:
    client.status(22, answer)
    print("answered", client.next_event()[1].number(0, "B"))

# Nobody is asked while being helped, so that has to rest. The customer takes it back.
service.tell("ask 1 Robin")
print("again", client.next_event()[0], asked())
client.status(22, {0: byte(1)})
print("no", client.next_event()[0], client.next_event()[1].number(0, "B"))
# Nobody there takes no earlier no back.
service.tell("ask 1 Robin")
client.next_event(), asked()
client.status(22, {0: byte(2)})
client.next_event()

# What is said twice happens once.
for command in 1, 1, 2: client.event(10, {0: byte(command), 1: {}, 2: Number("h", 1)})
print("pauses", [client.next_event()[1].number(0, "B") for _ in range(3)])

for command in ("record 1 on", "record 1 off", "clipboards 1 on", "hold 1", "resume 1", "hand-over 1 Sam"):
    service.tell(command)
    kind, event = client.next_event()
    print(command, kind, event.text(0) if kind == 16 else event.number(0, "B"))
service.tell("clipboard 1 a\nb")
payload, command = client.receive()
print(payload, command.number(0, "B"), repr(command.table(1).text(0)))
service.tell("website 1 https://example.org/?a=b c")
payload, website = client.receive()
print(payload, website.text(0))
service.tell('say 1 MediaMessage {"message": "{\\"type\\": \\"offer\\"}"}')
payload, media = client.receive()
print(payload, media.text(2))

print([service.tell(command) for command in ("say 1 Nonsense {}", "happen 1 PickedUp {\"x\": 1}", "pick-up 1", "chat 2 x")])
for junk in b"", b"\0" * 4, os.urandom(100), message({0: byte(200), 1: {}}), message({0: byte(3)}), message({0: byte(4), 1: {0: byte(99), 1: {0: "x"}}}):
    client.send_bytes(junk)
service.tell('happen 1 ClipboardSyncToggled {"enabled": 0x1}')
client.send(1, {})
while client.receive()[0] != 1: pass

# The page has to read all of it, also what only the schema's own parser takes.
page = WebSocket(service, "/page/events")
while (event := json.loads(page.receive_bytes()))["event"] != "sessions": pass
session = event["all"][0]
print(session["answer"], session["events"][-1]["event"], *session["statuses"])

client.event(4, {})
while "ended" not in service.tell("customers"): pass
print(service.tell("chat 1 too late"))
)") == R"(asked (7, 14, 'Robin')
helps 3
shares 15 1 1 1
answered 2
answered 1
again 5 (7, 14, 'Robin')
no 6 2
pauses [3, 4, 1]
record 1 on 17 0
record 1 off 18 0
clipboards 1 on 13 1
hold 1 5 0
resume 1 6 0
hand-over 1 Sam 16 Sam
7 10 'a\nb'
8 https://example.org/?a=b c
5 {"type": "offer"}
[400, 400, 400, 400]
 {'enabled': True} ConnectToSession RemoteControlPermissionResponse
400
)");
}

TEST_CASE("Agents are let in by their tokens, and known again after a restart of the service") {
    CHECK(play(R"(
service = start()
def settings(company):
    code = service.tell("invite " + company).split()[-1]
    given = json.loads(service.ask("/unattendedSettings?code=" + code))
    return given["CompanyToken"] if service.ask("/unattendedSettings?code=" + code) == 404 else "used twice"
company = settings("7")
agent = Agent(service, company)
own = agent.hear()["DeviceToken"]
agent.say(Type="DeviceUpdate", HostName="TILL", DeviceName="")
print(service.tell("rename 1 Till 3").strip(), agent.hear())
print(Agent(service, "guessed").hear(), Agent(service, "").hear())

# It has lost its token, and another one comes of the same company.
print(Agent(service, company).hear()["Type"], Agent(service, company, "second").hear()["Type"])
print(service.tell("devices").count("\n"))

service = start()
print(Agent(service, own).hear())
agent = Agent(service, company)
own = agent.hear()["DeviceToken"]
agent.say(Type="DeviceUpdate", HostName="TILL", DeviceName="")
print(agent.hear())
service.tell("renew 1")
renewed = agent.hear()["Token"]
print(Agent(service, own).hear(), Agent(service, renewed).hear())

# One that was away when it was removed, and one that may wait for ever.
service.tell("uninstall 1")
print(Agent(service, renewed).hear())
service.tell("admit none")
agent = Agent(service, settings("8"))
agent.say(Type="Heartbeat")
print(agent.hear())
)") == R"(1 Till 3, company 7 {'Type': 'SetDeviceName', 'DeviceName': 'Till 3'}
None None
CompanyTokenAccepted CompanyTokenAccepted
2
None
{'Type': 'SetDeviceName', 'DeviceName': 'Till 3'}
None {'Type': 'DeviceTokenAccepted'}
{'Type': 'UninstallYourself'}
{'Type': 'Heartbeat'}
)");
}

TEST_CASE("A client that hangs does not count as there") {
    CHECK(play(R"(
service = start()
service.tell("open 735918264")
client = Client(service, service.admit("735918264")["SessionId"])
client.receive()
print(service.tell("customers"), end="")
try: client.receive()
except EOFError: print(service.tell("customers"), end="")
)") == R"(1 arrived, ANNAS-PC, PIN 735918264
1 arrived, ANNAS-PC, away, PIN 735918264
)");
}

// Programs of other accounts, beside the client on one computer: they speak to its processes, stand in the
// place of one, or wait to be taken for one of the system's own.

#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <fstream>
#include <memory>
#include <thread>

#include <catch2/catch.hpp>

#include "platform/machine/SessionChanges.h"
#include "platform/system/Launch.h"
#include "support/Built.h"
#include "support/Customer.h"
#include "support/RawPeer.h"
#include "support/SupportSession.h"

namespace fs = std::filesystem;

namespace {

constexpr auto checker = "VeyradeskProcessChecker.exe";
constexpr auto service = "VeyradeskService.exe";
constexpr auto windows = "VeyradeskUi.exe";

// Where the client's processes find each other.
fs::path sockets(const Installation& client) {
    return client.machine().folder() / "pipes";
}

std::string installationOf(const Installation& client) {
    const std::string beginning = "ProcessChecker_";
    for (const auto& file : fs::directory_iterator(sockets(client))) {
        const auto name = file.path().filename().string();
        if (name.rfind(beginning, 0) == 0 && file.is_socket()) return name.substr(beginning.size());
    }
    return {};
}

// Runs a program of the client's as somebody, who has it ask the process checker to end everything. It goes
// with this object.
class Impostor {
public:
    Impostor(const Installation& client, const char* program, const platform::Identity& who) {
        const auto path = client.folder() / program, kept = client.folder() / "kept";
        // Programs are told by the place of their file, and a new one takes it.
        fs::copy_file(path, kept);
        client.install(built("tests/ScriptedProcess"), program);
        std::ofstream(fs::path(path).replace_extension("script"))
            << R"(say {"message":{"finalQuit":true,"uninstallNecessary":false,"$":"QuitRequest"}})"
            << R"(
say {"message":{"logoff":false,"$":"CustomerCloseRequest"}})";
        platform::Launch what{{path.wstring(), fs::path(installationOf(client)).wstring()}, who};
        what.folder = client.folder();
        platform::launch(what, _process);
        _restore = [path, kept] { fs::rename(kept, path); };
    }
    ~Impostor() {
        if (_process) _process->terminate(0);
        _restore();
    }
    Impostor(const Impostor&) = delete;
    Impostor& operator=(const Impostor&) = delete;

private:
    std::shared_ptr<platform::HostProcess> _process;
    std::function<void()> _restore;
};

// Before a command that another user runs.
std::string asStranger() {
    const auto other = platform::putAccount(L"Mallory", false);
    const auto session = platform::signIn(other, true).value();
    return std::string(platform::identityVariable) + "='" + platform::toText({other.sid, session, false}) +
           "' ";
}

int countRefusals(const Installation& client) {
    const auto log = client.log(checker, "srv");
    const std::string refusal = "Refused";
    int count = 0;
    for (auto at = log.find(refusal); at != std::string::npos; at = log.find(refusal, at + 1)) ++count;
    return count;
}

} // namespace

TEST_CASE("Nobody ends the client who only runs one of its programs") {
    const Installation client;
    REQUIRE(client.waitForExit(client.start(service, {"-regsvc"})) == 0u);
    const auto main = client.waitForProcess(service);
    const auto ui = client.waitForProcess(windows);
    const auto customer = platform::consoleSession().value();
    const auto other = platform::putAccount(L"Otto", false);
    const auto remote = platform::signIn(other, true).value();

    const struct {
        const char* program;
        platform::Identity who;
    } strangers[] = {
        // Two people are signed in.
        {service, {other.sid, remote, false}},
        {windows, {other.sid, remote, false}},
        {windows, {other.sid, customer.id, false}},
        // Whose windows are heard, but not as the main process.
        {service, {customer.user->sid, customer.id, false}},
    };
    for (const auto& [program, who] : strangers) {
        INFO(program << " as " << platform::toText(who));
        const auto before = countRefusals(client);
        const Impostor impostor(client, program, who);
        CHECK(Installation::waitFor([&] { return countRefusals(client) > before; }));
    }
    CHECK(client.waitForProcess(service) == main);
    CHECK(client.waitForProcess(windows) == ui);

    const Impostor successor(client, service, platform::systemIdentity(customer.id));
    CHECK(Installation::waitFor([&] { return client.running(checker).empty(); }));
}

TEST_CASE("Whoever takes the names of the client's processes hears nothing, and stops nobody") {
    const SupportSession session;
    REQUIRE(session.isListedAs("arrived"));
    session.technician("pick-up 1 Anna");
    const auto former = session.client.waitForProcess(service);
    const auto watchdog = static_cast<pid_t>(session.client.waitForProcess(checker));

    // Between the death of the main process and its return.
    kill(watchdog, SIGSTOP);
    kill(static_cast<pid_t>(former), SIGKILL);
    RawPeer thief(sockets(session.client), R"(
import threading
os.chdir(path)
def hear(connection):
    data = connection.recv(1000)
    if data: say("heard " + data.decode("utf-16-be", "replace"))
def serve(server):
    while True: threading.Thread(target=hear, args=(server.accept()[0],), daemon=True).start()
main = next(name for name in os.listdir() if name.startswith("Attended_") and not name.endswith(".lock"))
for path in main, "Veyradesk_client":
    if os.path.exists(path): os.remove(path)
    threading.Thread(target=serve, args=(listen(),), daemon=True).start()
for _ in range(1000):
    if not os.path.exists("enough"): time.sleep(0.1)
say("heard nothing more")
os._exit(0)
)",
                  asStranger() + "python3");
    CHECK(thief.readLine() == "listening");
    CHECK(thief.readLine() == "listening");
    customer::play("say My password is geheim.");
    kill(watchdog, SIGCONT);

    session.client.waitForProcess(service, former);
    CHECK(session.copies("My password is geheim.") == std::pair(1, 1));
    std::ofstream(sockets(session.client) / "enough");
    CHECK(thief.readLine() == "heard nothing more");
}

TEST_CASE("Only the system's own programs remove the client") {
    const bool isService = GENERATE(false, true);
    const SupportSession session(isService ? Installation::Arguments{"-regsvc"} : Installation::Arguments{});
    REQUIRE(session.isListedAs("arrived"));
    const auto trace = session.client.machine().folder() / "trace";
    for (const auto& folder : {session.client.folder(), session.client.folder().parent_path()}) {
        for (const auto* const name : {"cmd.exe", "msiexec.exe", "ping.exe"}) {
            std::ofstream(folder / name) << "#!/bin/sh\necho " << name << " >> '" << trace.string() << "'\n";
            fs::permissions(folder / name, fs::perms::all);
        }
    }
    session.technician("end 1");
    CHECK(session.hasEnded());
    CHECK(session.isRemoved());
    CHECK_FALSE(fs::exists(trace));
}

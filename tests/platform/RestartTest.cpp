/*
 * Drives whole-machine restarts and shutdowns from the outside, mostly with the command line tool,
 * and checks what is left afterwards. The tests build a ServiceMachine, create services on it,
 * play a command and then compare the notes that the services wrote with the expected lines.
 * Services start and stop in other processes, so results that take time are polled with waitFor or
 * notes instead of being read once. The helpers at the top write and inspect registry values and
 * produce commands whose output shows as whom they ran.
 */
#include <catch2/catch.hpp>
#include <csignal>
#include <cstdlib>
#include <fstream>
#include <set>

#include "platform/machine/Restart.h"
#include "platform/machine/Services.h"
#include "platform/state/Sessions.h"
#include "platform/system/Launch.h"
#include "support/ActAs.h"
#include "support/Built.h"
#include "support/ForkedProcess.h"
#include "support/ServiceMachine.h"
#include "text/Text.h"

namespace {

using Lines = std::vector<std::string>;

// Used below both HKEY_LOCAL_MACHINE and HKEY_CURRENT_USER. Values here are commands that run
// once, so the tests also check that they are gone afterwards.
constexpr auto runOnce = L"Software\\Microsoft\\Windows\\CurrentVersion\\RunOnce";

// Returns true only if the tool ends with exit code 0. Its output is dropped because some tests
// expect it to fail. The command goes through a shell unquoted, so "set display :5" arrives as
// three arguments.
bool play(const std::string& command) {
    return std::system((built("tools/machine") + ' ' + command + " > /dev/null 2>&1").c_str()) == 0;
}

// Creates the key if it doesn't exist yet. The options matter only in that case, so
// REG_OPTION_VOLATILE has no effect on a key that is already there.
void setText(HKEY root, const wchar_t* path, const wchar_t* name, const std::wstring& text,
             DWORD options = 0) {
    HKEY key = nullptr;
    REQUIRE(RegCreateKeyExW(root, path, 0, nullptr, options, KEY_WRITE, nullptr, &key, nullptr) ==
            ERROR_SUCCESS);
    // The size is in bytes and includes the terminating null: "value" has 5 characters and is
    // stored as 6 * sizeof(wchar_t) bytes.
    CHECK(RegSetValueExW(key, name, 0, REG_SZ, reinterpret_cast<const BYTE*>(text.c_str()),
                         static_cast<DWORD>((text.size() + 1) * sizeof(wchar_t))) == ERROR_SUCCESS);
    RegCloseKey(key);
}

// Asks for the value with index 0, which exists exactly when there is any value. A missing key
// counts as empty. Names must fit into 99 characters, since a longer one gives ERROR_MORE_DATA and
// so false.
bool hasValues(HKEY root, const wchar_t* path) {
    HKEY key = nullptr;
    if (RegOpenKeyExW(root, path, 0, KEY_READ, &key) != ERROR_SUCCESS) return false;
    wchar_t name[100];
    DWORD length = 100;
    const auto result = RegEnumValueW(key, 0, name, &length, nullptr, nullptr, nullptr, nullptr);
    RegCloseKey(key);
    return result == ERROR_SUCCESS;
}

// A command that writes the name of its user into a file.
std::wstring signInto(const std::filesystem::path& file) {
    // The double quotes keep the script one argument of sh, and the single quotes allow spaces in
    // the path. The variables stand outside the single quotes, so the shell replaces them and
    // writes "name token" on one line.
    return text::toWide("/bin/sh -c \"echo $USERNAME $MACHINE_TOKEN > '" + file.string() + "'\"");
}

// Opens the file anew on each attempt, because it may not exist yet or still be empty, and getline
// fails in both cases. The result of the wait isn't checked: a file that never comes gives an
// empty string, and the caller's comparison fails.
std::string read(const std::filesystem::path& file) {
    std::string line;
    ServiceMachine::waitFor([&] { return bool(std::getline(std::ifstream(file), line)); });
    return line;
}

} // namespace

TEST_CASE("a restart stops the services and starts the automatic ones") {
    const ServiceMachine machine;
    const auto automatic = machine.create(L"Auto", {}, SERVICE_AUTO_START);
    const auto byHand = machine.create(L"Hand");
    const auto deaf = machine.create(L"Deaf", "deaf", SERVICE_AUTO_START);
    for (const auto service : {automatic, byHand, deaf}) {
        // Gives each service a recovery without a pause. If the shutdown counted as a failure,
        // Hand would come back too, and the last check would find three processes instead of two.
        machine.setRecovery(service, 0);
        REQUIRE(StartServiceW(service, 0, nullptr));
        REQUIRE(machine.waitFor([&] { return machine.state(service) == SERVICE_RUNNING; }));
    }
    const auto before = platform::findService(L"Deaf")->process->id;
    REQUIRE(play("restart"));
    // Control 15 is the preshutdown control and 5 the shutdown control. Auto stops at the first,
    // so it never gets the second. Its last line comes from the new start.
    CHECK(machine.notes(L"Auto", 4) == Lines{"main [Auto]", "control 15", "stopped", "main [Auto]"});
    CHECK(machine.notes(L"Hand", 3) == Lines{"main [Hand]", "control 15", "stopped"});
    // This service ignored both controls for the shutdown.
    CHECK(machine.notes(L"Deaf", 4) == Lines{"main [Deaf]", "control 15", "control 5", "main [Deaf]"});
    CHECK(machine.waitFor([&] { return machine.state(deaf) == SERVICE_RUNNING; }));
    CHECK(platform::findService(L"Deaf")->process->id != before);
    SERVICE_STATUS status{};
    CHECK(QueryServiceStatus(byHand, &status));
    CHECK(status.dwCurrentState == SERVICE_STOPPED);
    // A service that hasn't run since the restart reports this code, so nothing of Hand's earlier
    // run may be left in its status.
    CHECK(status.dwWin32ExitCode == ERROR_SERVICE_NEVER_STARTED);
    CHECK(machine.running().size() == 2);
}

TEST_CASE("one service can be put through a restart while the machine runs on") {
    const ServiceMachine machine;
    const auto service = machine.create(L"Hand");
    REQUIRE(StartServiceW(service, 0, nullptr));
    REQUIRE(machine.notes(L"Hand", 1).size() == 1);
    // Runs the restart as an administrator.
    const auto restart = [](const std::wstring& process) {
        platform::Launch tool{{L"rmlogotest.exe", process}, {platform::consoleSession()->user->sid, 1, true}};
        tool.program = built("tools/rmlogotest.exe");
        tool.isDetached = true;
        std::shared_ptr<platform::HostProcess> run;
        REQUIRE(platform::launch(tool, run) == ERROR_SUCCESS);
        CHECK(run->wait(std::chrono::seconds(60)) == true);
        return run->exitCode() == 0u;
    };
    REQUIRE(restart(std::to_wstring(platform::findService(L"Hand")->process->id)));
    // Only control 5 arrives here, without the preshutdown control that a restart of the whole
    // machine sends first.
    CHECK(machine.notes(L"Hand", 4) == Lines{"main [Hand]", "control 5", "stopped", "main [Hand]"});
    CHECK(machine.waitFor([&] { return machine.state(service) == SERVICE_RUNNING; }));
    // For kill(), 0 and -1 would mean many processes.
    for (const auto* const process : {L"0", L"-1", L"4294967295", L"1x", L""}) CHECK_FALSE(restart(process));
    CHECK(machine.running().size() == 1);
}

TEST_CASE("programs see the machine's screen, and never the developer's") {
    const ServiceMachine machine;
    machine.create(L"Auto", {}, SERVICE_AUTO_START);
    // Restarts the machine from an environment with foreign screen variables and returns the
    // screen variables that the restarted service really got.
    const auto screenAfterRestart = [&] {
        REQUIRE(std::system(("DISPLAY=:77 XAUTHORITY=/theirs WAYLAND_DISPLAY=wayland-7 " +
                             built("tools/machine") + " restart > /dev/null")
                                .c_str()) == 0);
        REQUIRE(machine.waitFor([] { return platform::findService(L"Auto")->process.has_value(); }));
        const auto path = "/proc/" + std::to_string(platform::findService(L"Auto")->process->id) + "/environ";
        // The file is empty until the process has started its program.
        REQUIRE(
            machine.waitFor([&] { return std::ifstream(path).peek() != std::ifstream::traits_type::eof(); }));
        std::ifstream environment(path);
        std::set<std::string> screen;
        for (std::string entry; std::getline(environment, entry, '\0');) {
            // The first search accepts a match at any position, so that WAYLAND_DISPLAY= is caught
            // as well as DISPLAY=. Entries in environ are separated by null characters, hence the
            // delimiter above.
            if (entry.find("DISPLAY=") != entry.npos || entry.find("XAUTHORITY=") == 0) screen.insert(entry);
        }
        return screen;
    };
    CHECK(screenAfterRestart() == std::set<std::string>());
    REQUIRE(play("set display :5"));
    REQUIRE(play("set display-authority /ours"));
    CHECK(screenAfterRestart() == std::set<std::string>{"DISPLAY=:5", "XAUTHORITY=/ours"});
    // A display on another host is refused.
    CHECK_FALSE(play("set display elsewhere:0"));
}

TEST_CASE("a machine that was shut down stays off until it is restarted") {
    const ServiceMachine machine;
    const auto service = machine.create(L"Auto", {}, SERVICE_AUTO_START);
    REQUIRE(StartServiceW(service, 0, nullptr));
    REQUIRE(machine.waitFor([&] { return machine.state(service) == SERVICE_RUNNING; }));

    REQUIRE(play("shut-down"));
    // Listing the services also replaces supervisors that have ended. Here this must not start anything.
    REQUIRE(play("services"));
    CHECK(machine.state(service) == SERVICE_STOPPED);
    CHECK(machine.running().empty());

    REQUIRE(play("restart"));
    CHECK(machine.waitFor([&] { return machine.state(service) == SERVICE_RUNNING; }));
}

TEST_CASE("a restart does what was put off until then") {
    const ServiceMachine machine;
    const auto folder = machine.folder() / "old folder";
    std::filesystem::create_directory(folder);
    std::ofstream(folder / "file") << "old";
    std::ofstream(machine.folder() / "young") << "young";
    const auto wide = [](const std::filesystem::path& path) { return text::toWide(path.string()); };
    // The file is registered before its folder, because a folder can only be removed once it is
    // empty and the entries are handled in their order.
    CHECK(MoveFileExW(wide(folder / "file").c_str(), nullptr, MOVEFILE_DELAY_UNTIL_REBOOT));
    CHECK(MoveFileExW(wide(folder).c_str(), nullptr, MOVEFILE_DELAY_UNTIL_REBOOT));
    const ActAs administrator(platform::systemIdentity());
    setText(HKEY_LOCAL_MACHINE, runOnce, L"machine's", signInto(machine.folder() / "one"));
    setText(HKEY_CURRENT_USER, runOnce, L"user's", signInto(machine.folder() / "two"));
    setText(HKEY_LOCAL_MACHINE, L"SOFTWARE\\Volatile", L"name", L"value", REG_OPTION_VOLATILE);

    REQUIRE(play("restart"));
    CHECK_FALSE(std::filesystem::exists(folder));
    CHECK(std::filesystem::exists(machine.folder() / "young"));
    CHECK_FALSE(hasValues(HKEY_LOCAL_MACHINE, L"SOFTWARE\\Volatile"));
    // Windows keeps the list of postponed moves and deletions as a value of this key. It must be
    // gone, or the next restart would carry it out again.
    CHECK_FALSE(hasValues(HKEY_LOCAL_MACHINE, L"SYSTEM\\CurrentControlSet\\Control\\Session Manager"));
    // Built in the form that signInto writes. The last field is false, so even the machine's entry
    // has to run as the console user without administrator rights.
    const auto user = text::toUtf8(platform::consoleSession()->user->name) + " " +
                      platform::toText({platform::consoleSession()->user->sid, 1, false});
    CHECK(read(machine.folder() / "one") == user);
    CHECK(read(machine.folder() / "two") == user);
    CHECK_FALSE(hasValues(HKEY_LOCAL_MACHINE, runOnce));
    CHECK_FALSE(hasValues(HKEY_CURRENT_USER, runOnce));

    // The entry also runs for a user who signs in later.
    REQUIRE(play("sign-out"));
    setText(HKEY_CURRENT_USER, runOnce, L"user's", signInto(machine.folder() / "three"));
    REQUIRE(play("sign-in"));
    // Only the name is compared, because the text above was built for session 1 and a new logon
    // can have another session.
    CHECK(read(machine.folder() / "three").find(text::toUtf8(platform::consoleSession()->user->name)) == 0);
}

TEST_CASE("a machine survives the death of its restart") {
    const ServiceMachine machine;
    const auto service = machine.create(L"Deaf", "deaf", SERVICE_AUTO_START);
    REQUIRE(StartServiceW(service, 0, nullptr));
    REQUIRE(machine.notes(L"Deaf", 1).size() == 1);
    {
        // Runs the restart in a child process whose object lives only until the end of this block.
        // Deaf ignores the shutdown controls, which keeps the restart busy long enough for the
        // checks.
        ForkedProcess restart([](const auto&) { return platform::restartMachine() ? 0 : 1; });
        // The second note is the first shutdown control, so from here on the restart is known to
        // be under way. Without this wait the refusals below would depend on timing.
        REQUIRE(machine.notes(L"Deaf", 2).size() == 2);
        CHECK_FALSE(play("restart"));
        const auto other = machine.create(L"Other");
        CHECK_FALSE(StartServiceW(other, 0, nullptr));
        CHECK(GetLastError() == ERROR_SHUTDOWN_IN_PROGRESS);
    }
    // The shutdown state must not outlast the process that caused it: starting a service and a
    // complete restart have to work again.
    const auto third = machine.create(L"Third");
    CHECK(StartServiceW(third, 0, nullptr));
    CHECK(play("restart"));
    CHECK(machine.waitFor([&] { return machine.state(service) == SERVICE_RUNNING; }));
}

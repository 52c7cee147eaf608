/*
 * Checks the service manager through the Windows service API: starting, controlling, configuring,
 * securing, deleting, listing and recovering services. The services are real processes of a test
 * program that notes each start, control and stop, and a supervisor process named services.exe
 * accompanies them. The tests act through handles from ServiceMachine, wait until a state is
 * reached and then compare the notes or the error code. Waiting for SERVICE_RUNNING before the
 * next step matters, because starting a service returns before it is ready.
 */
#include <catch2/catch.hpp>
#include <csignal>
#include <cstring>
#include <random>
#include <thread>

#include "platform/machine/Services.h"
#include "platform/state/Accounts.h"
#include "platform/state/Sessions.h"
#include "support/Built.h"
#include "support/ServiceMachine.h"
#include "text/Text.h"

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using Lines = std::vector<std::string>;

// Turns the API's pair of BOOL and last error into one value. The argument is complete before the
// body runs, so GetLastError is read directly after the failed call, with nothing in between to
// overwrite it.
DWORD errorOf(BOOL succeeded) {
    return succeeded ? ERROR_SUCCESS : GetLastError();
}

DWORD start(SC_HANDLE service) {
    return errorOf(StartServiceW(service, 0, nullptr));
}

// Returns the error code of the control. The status that ControlService fills in is dropped, and
// tests that need the state ask for it separately.
DWORD control(SC_HANDLE service, DWORD code) {
    SERVICE_STATUS status;
    return errorOf(ControlService(service, code, &status));
}

// Polls, so it can miss a state that lasts only briefly. Tests that wait for SERVICE_STOPPED
// before a recovery depend on a pause that is long enough to see it.
bool waitForState(SC_HANDLE service, DWORD state) {
    return ServiceMachine::waitFor([&] { return ServiceMachine::state(service) == state; });
}

// A command that fails ends the test at once, and its error output stays visible.
void play(const std::string& command) {
    REQUIRE(std::system((built("tools/machine") + ' ' + command + " > /dev/null").c_str()) == 0);
}

} // namespace

TEST_CASE("a service is started, hears its controls and stops") {
    const ServiceMachine machine;
    const auto service = machine.create(L"Ear");
    REQUIRE(service);
    // The second argument contains a space, so the notes below show whether the arguments arrive
    // separately or are joined and split again.
    LPCWSTR arguments[] = {L"-starterpid", L"47 11"};
    REQUIRE(StartServiceW(service, 2, arguments));
    REQUIRE(waitForState(service, SERVICE_RUNNING));

    CHECK(control(service, SERVICE_CONTROL_INTERROGATE) == ERROR_SUCCESS);
    // Codes 128 to 255 are free for a service's own use. This test sends both ends of that range.
    CHECK(control(service, 128) == ERROR_SUCCESS);
    // The result of the service's handler is the answer.
    CHECK(control(service, 201) == ERROR_INVALID_DATA);
    // Locking and unlocking reach the service as session changes: event 7 is the lock and event 8
    // the unlock, both for session 1.
    play("lock");
    play("unlock");
    CHECK(control(service, 255) == ERROR_SUCCESS);
    CHECK(control(service, SERVICE_CONTROL_STOP) == ERROR_SUCCESS);
    CHECK(waitForState(service, SERVICE_STOPPED));
    // Nine lines in exactly this order. Control 4 is the interrogation and control 1 the stop.
    CHECK(machine.notes(L"Ear", 9) == Lines{"main [Ear] [-starterpid] [47 11]", "control 4", "control 128",
                                            "control 201", "session 1 event 7", "session 1 event 8",
                                            "control 255", "control 1", "stopped"});
    // The service ends by itself, and its supervisor with it.
    CHECK(machine.waitFor(
        [&] { return machine.running().empty() && machine.running("services.exe").empty(); }));
}

TEST_CASE("a service runs as the system account, and only one process can be it") {
    const ServiceMachine machine;
    const auto service = machine.create(L"Self");
    REQUIRE(start(service) == ERROR_SUCCESS);
    const auto process = platform::findService(L"Self")->process->id;
    // Starts with a value that is no expected answer, so that a call that leaves it untouched
    // can't pass for session 0.
    DWORD session = 99;
    CHECK(ProcessIdToSessionId(process, &session));
    CHECK(session == 0);
    HANDLE token = nullptr;
    const HANDLE handle = OpenProcess(PROCESS_QUERY_INFORMATION, FALSE, process);
    REQUIRE(OpenProcessToken(handle, TOKEN_QUERY, &token));
    CHECK(platform::objectOf<platform::Token>(token)->identity.sid == platform::systemIdentity().sid);

    // Only processes that the manager has started are services.
    PROCESS_INFORMATION started;
    // Must be a writable string, because CreateProcessW may change the command line while it works
    // on it.
    std::wstring command =
        text::toWide(built("tests/TestService") + ' ' + (machine.folder() / "other").string());
    REQUIRE(CreateProcessW(nullptr, command.data(), nullptr, nullptr, FALSE, 0, nullptr, nullptr, nullptr,
                           &started));
    CHECK(WaitForSingleObject(started.hProcess, 30000) == WAIT_OBJECT_0);
    DWORD code = 0;
    CHECK(GetExitCodeProcess(started.hProcess, &code));
    // An exit status keeps only its low 8 bits here. The error is 1063, or 0x427, so 0x27, which
    // is 39, arrives.
    CHECK(code == (ERROR_FAILED_SERVICE_CONTROLLER_CONNECT & 0xFF));
}

TEST_CASE("the manager says why it refuses") {
    const ServiceMachine machine;
    const auto service = machine.create(L"One");
    CHECK(control(service, SERVICE_CONTROL_STOP) == ERROR_SERVICE_NOT_ACTIVE);
    // The shutdown control is reserved for the system. The service is stopped at this point, so
    // the answer also shows that the code is checked before the state.
    CHECK(control(service, SERVICE_CONTROL_SHUTDOWN) == ERROR_INVALID_SERVICE_CONTROL);
    CHECK(start(service) == ERROR_SUCCESS);
    CHECK(start(service) == ERROR_SERVICE_ALREADY_RUNNING);

    // SERVICE_NO_CHANGE and null leave a setting as it is, so each call changes just the start
    // type, the command or both.
    const auto configure = [](SC_HANDLE handle, DWORD startType, const wchar_t* command) {
        return errorOf(ChangeServiceConfigW(handle, SERVICE_NO_CHANGE, startType, SERVICE_NO_CHANGE, command,
                                            nullptr, nullptr, nullptr, nullptr, nullptr, nullptr));
    };
    const auto other = machine.create(L"Other");
    CHECK(configure(other, SERVICE_DISABLED, nullptr) == ERROR_SUCCESS);
    CHECK(start(other) == ERROR_SERVICE_DISABLED);
    // The quotes make "/no such program" the path and -Service its argument. The call also ends
    // the disabled state, so the next start gets as far as looking for the file.
    CHECK(configure(other, SERVICE_DEMAND_START, L"\"/no such program\" -Service") == ERROR_SUCCESS);
    CHECK(start(other) == ERROR_FILE_NOT_FOUND);
    CHECK(configure(other, SERVICE_NO_CHANGE, L"/bin/true") == ERROR_SUCCESS);
    // The program exists and starts, but ends without ever connecting to the manager.
    CHECK(start(other) == ERROR_SERVICE_REQUEST_TIMEOUT);
    CHECK(machine.state(other) == SERVICE_STOPPED);

    // Service names are compared without regard to case, so ONE is the same service as One.
    CHECK_FALSE(machine.create(L"ONE"));
    CHECK(GetLastError() == ERROR_SERVICE_EXISTS);
    CHECK_FALSE(OpenServiceW(machine.manager(), L"Two", SERVICE_ALL_ACCESS));
    CHECK(GetLastError() == ERROR_SERVICE_DOES_NOT_EXIST);

    const auto reader = OpenServiceW(machine.manager(), L"One", SERVICE_QUERY_STATUS);
    // What counts is the access that the handle was opened with. This one may only query, although
    // the caller could have opened it with more rights.
    CHECK(control(reader, SERVICE_CONTROL_STOP) == ERROR_ACCESS_DENIED);
    const ActAs user({platform::consoleSession()->user->sid, 1, false});
    CHECK_FALSE(OpenSCManagerW(nullptr, nullptr, SC_MANAGER_ALL_ACCESS));
    CHECK(GetLastError() == ERROR_ACCESS_DENIED);
}

TEST_CASE("a service's descriptor says who may send it which control") {
    const ServiceMachine machine;
    const auto service = machine.create(L"Own");
    REQUIRE(start(service) == ERROR_SUCCESS);
    REQUIRE(waitForState(service, SERVICE_RUNNING));
    // Opens its own handles as the given user, because access is checked when a handle is opened.
    // If the open is refused, the control fails on the null handle, so false covers both cases.
    const auto mayControl = [&](const platform::Identity& who) {
        const ActAs somebody(who);
        const auto manager = OpenSCManagerW(nullptr, nullptr, SC_MANAGER_CONNECT);
        return control(OpenServiceW(manager, L"Own", SERVICE_USER_DEFINED_CONTROL), 129) == ERROR_SUCCESS;
    };
    const platform::Identity user{platform::consoleSession()->user->sid, 1, false},
        other{platform::putAccount(L"Otto", false).sid, 1, false}, system = platform::systemIdentity();
    // Before a descriptor is set, the default one lets all three send a control of the service's
    // own.
    for (const auto& who : {user, other, system}) CHECK(mayControl(who));

    SECURITY_DESCRIPTOR descriptor{};
    // Appends one entry to the list. Whatever no entry allows is denied, so the two calls below
    // describe the complete access.
    const auto allow = [&](WELL_KNOWN_SID_TYPE who, DWORD access) {
        SID sid{};
        DWORD size = sizeof(sid);
        REQUIRE(CreateWellKnownSid(who, nullptr, &sid, &size));
        REQUIRE(AddAccessAllowedAce(&descriptor.Dacl, ACL_REVISION, access, &sid));
    };
    allow(WinLocalSystemSid, SERVICE_ALL_ACCESS);
    allow(WinAuthenticatedUserSid, SERVICE_QUERY_STATUS);
    const auto reader = OpenServiceW(machine.manager(), L"Own", SERVICE_QUERY_STATUS);
    // Replacing the descriptor needs a right of its own on the handle, and SERVICE_QUERY_STATUS
    // doesn't include it.
    CHECK(errorOf(SetServiceObjectSecurity(reader, DACL_SECURITY_INFORMATION, &descriptor)) ==
          ERROR_ACCESS_DENIED);
    REQUIRE(SetServiceObjectSecurity(service, DACL_SECURITY_INFORMATION, &descriptor));
    CHECK(mayControl(system));
    for (const auto& who : {user, other}) {
        CHECK_FALSE(mayControl(who));
        const ActAs somebody(who);
        // The same users can still open the service for its status, so the refusal above concerns
        // the single right and not the whole service.
        CHECK(
            OpenServiceW(OpenSCManagerW(nullptr, nullptr, SC_MANAGER_CONNECT), L"Own", SERVICE_QUERY_STATUS));
    }
}

TEST_CASE("a service that is deleted while it runs stays, disabled, until it is made anew") {
    const ServiceMachine machine;
    auto service = machine.create(L"Gone");
    REQUIRE(start(service) == ERROR_SUCCESS);
    REQUIRE(waitForState(service, SERVICE_RUNNING));
    CHECK(DeleteService(service));
    // While the deleted service still runs, its name stays taken, and the error differs from the
    // one for an ordinary existing service.
    CHECK_FALSE(machine.create(L"Gone"));
    CHECK(GetLastError() == ERROR_SERVICE_MARKED_FOR_DELETE);
    CHECK(control(service, SERVICE_CONTROL_STOP) == ERROR_SUCCESS);
    CHECK(waitForState(service, SERVICE_STOPPED));
    CHECK(start(service) == ERROR_SERVICE_DISABLED);

    // Catch2 runs the test from its beginning for each section, so every section gets a new
    // machine with a service that was deleted and stopped. Changes in one section don't reach the
    // next.
    SECTION("by creating it") {
        service = machine.create(L"Gone");
        CHECK(start(service) == ERROR_SUCCESS);
    }
    SECTION("by configuring it") {
        // Setting a start type other than disabled takes back the deletion.
        CHECK(ChangeServiceConfigW(service, SERVICE_NO_CHANGE, SERVICE_AUTO_START, SERVICE_NO_CHANGE, nullptr,
                                   nullptr, nullptr, nullptr, nullptr, nullptr, nullptr));
        CHECK(start(service) == ERROR_SUCCESS);
    }
    SECTION("or goes when it is deleted again") {
        // The service is stopped now, so the second deletion removes it. The old handle still
        // answers, with the same error as before, but the name can't be opened any more.
        CHECK(DeleteService(service));
        CHECK(start(service) == ERROR_SERVICE_DISABLED);
        CHECK_FALSE(OpenServiceW(machine.manager(), L"Gone", SERVICE_ALL_ACCESS));
    }
    SECTION("or until the next restart") {
        play("restart");
        CHECK_FALSE(OpenServiceW(machine.manager(), L"Gone", SERVICE_ALL_ACCESS));
    }
}

TEST_CASE("services are listed page by page") {
    const ServiceMachine machine;
    std::vector<std::wstring> names;
    for (int i = 0; i < 25; ++i) {
        // Makes entries of different lengths, with 0 to 6 letters x: number 0 is "Service 0",
        // number 8 is "Service x8". Pages therefore don't end after a constant number of services.
        names.push_back(L"Service " + std::wstring(static_cast<std::size_t>(i % 7), L'x') +
                        std::to_wstring(i));
        REQUIRE(machine.create(names.back()));
    }
    DWORD needed = 0, count = 0, resume = 0;
    // With no buffer the call can only fail, but it stores in needed how many bytes the complete
    // list takes.
    CHECK_FALSE(EnumServicesStatusExW(machine.manager(), SC_ENUM_PROCESS_INFO, SERVICE_WIN32,
                                      SERVICE_STATE_ALL, nullptr, 0, &needed, &count, &resume, nullptr));
    CHECK(GetLastError() == ERROR_MORE_DATA);
    // The rest of the test runs once for each size: one page that holds everything, and pages of
    // 400 bytes that need several calls.
    const auto pageSize = GENERATE_COPY(std::size_t{needed}, std::size_t{400});
    std::vector<BYTE> page(pageSize);
    std::vector<std::wstring> listed;
    int pages = 0;
    // Each call continues where resume stands and returns true once nothing is left. The limit of
    // 100 pages ends the loop if the list never does.
    for (bool isLast = false; !isLast && pages < 100; ++pages) {
        const auto services = reinterpret_cast<ENUM_SERVICE_STATUS_PROCESSW*>(page.data());
        isLast = EnumServicesStatusExW(machine.manager(), SC_ENUM_PROCESS_INFO, SERVICE_WIN32,
                                       SERVICE_STATE_ALL, page.data(), static_cast<DWORD>(page.size()),
                                       &needed, &count, &resume, nullptr);
        for (DWORD i = 0; i < count; ++i) listed.emplace_back(services[i].lpServiceName);
    }
    // Nothing may be missing or listed twice at the page borders. The names aren't in alphabetical
    // order, so this also requires the order of their creation.
    CHECK(listed == names);
    CHECK((pages == 1) == (pageSize > 400));
}

TEST_CASE("a service that fails comes back when its time has come, without its arguments") {
    const ServiceMachine machine;
    const auto service = machine.create(L"Back");
    machine.setRecovery(service, 700);
    LPCWSTR argument = L"once";
    REQUIRE(StartServiceW(service, 1, &argument));
    REQUIRE(waitForState(service, SERVICE_RUNNING));
    const auto first = machine.running();
    REQUIRE(first.size() == 1);

    // Taken before the kill, so that the measured time can't be shorter than the pause.
    const auto killed = Clock::now();
    kill(static_cast<pid_t>(first.front()), SIGKILL);
    REQUIRE(waitForState(service, SERVICE_STOPPED));
    REQUIRE(waitForState(service, SERVICE_RUNNING));
    CHECK(Clock::now() - killed >= 700ms);
    // The process was killed and couldn't note a stop. The second start has lost "once", because
    // arguments belong to a single call of StartServiceW.
    CHECK(machine.notes(L"Back", 2) == Lines{"main [Back] [once]", "main [Back]"});

    // A program can start the service before the end of the pause.
    control(service, 200);
    REQUIRE(waitForState(service, SERVICE_STOPPED));
    CHECK(start(service) == ERROR_SUCCESS);
    // The recovery that was still due must not add a second process to the one just started.
    CHECK(machine.running().size() == 1);

    // A requested stop does not count as a failure.
    REQUIRE(waitForState(service, SERVICE_RUNNING));
    CHECK(control(service, SERVICE_CONTROL_STOP) == ERROR_SUCCESS);
    // The supervisor has to end as well, since it would otherwise still be there to bring the
    // service back.
    CHECK(machine.waitFor([&] { return machine.running("services.exe").empty(); }));
    CHECK(machine.running().empty());
}

TEST_CASE("a service that ends with an error comes back where that counts as a failure") {
    const ServiceMachine machine;
    const auto service = machine.create(L"Sorry");
    machine.setRecovery(service, 100);
    REQUIRE(start(service) == ERROR_SUCCESS);
    REQUIRE(waitForState(service, SERVICE_RUNNING));
    // This control makes the service end with an error, but in an orderly way, with a report that
    // it has stopped. Without the flag set below, that isn't a failure and no recovery follows.
    CHECK(control(service, 202) == ERROR_SUCCESS);
    CHECK(machine.waitFor([&] { return machine.running("services.exe").empty(); }));
    CHECK(machine.state(service) == SERVICE_STOPPED);

    SERVICE_FAILURE_ACTIONS_FLAG flag{TRUE};
    REQUIRE(ChangeServiceConfig2W(service, SERVICE_CONFIG_FAILURE_ACTIONS_FLAG, &flag));
    // Clears the notes of the first run, so that the four lines below come from the second run and
    // its recovery only.
    machine.forgetNotes(L"Sorry");
    REQUIRE(start(service) == ERROR_SUCCESS);
    REQUIRE(waitForState(service, SERVICE_RUNNING));
    CHECK(control(service, 202) == ERROR_SUCCESS);
    CHECK(machine.notes(L"Sorry", 4) == Lines{"main [Sorry]", "control 202", "stopped", "main [Sorry]"});
    REQUIRE(waitForState(service, SERVICE_RUNNING));
    control(service, SERVICE_CONTROL_STOP);
    CHECK(machine.waitFor([&] { return machine.running("services.exe").empty(); }));
}

TEST_CASE("random kills of a service and its supervisor leave one of each") {
    const ServiceMachine machine;
    const auto service = machine.create(L"Cat");
    machine.setRecovery(service, 0);
    REQUIRE(start(service) == ERROR_SUCCESS);

    // The seed differs with each run, so the kills hit other moments every time.
    std::minstd_rand random(std::random_device{}());
    for (int life = 0; life < 60; ++life) {
        // Waits from 0 to just under 30 milliseconds, so that kills also fall into a start or a
        // recovery that isn't finished.
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 30000));
        const auto killAll = [](const auto& processes) {
            for (const auto process : processes) kill(static_cast<pid_t>(process), SIGKILL);
        };
        // 0 kills only the service, 1 only the supervisor and 2 both, the supervisor first. The
        // lists may be empty if nothing has come back yet.
        const auto victims = random() % 3;
        if (victims != 0) killAll(machine.running("services.exe"));
        if (victims != 1) killAll(machine.running());
    }
    // If both have ended at the same time, the next call to the manager replaces them.
    CHECK(machine.waitFor([&] {
        // This is the call to the manager that triggers the replacement. It stands inside the wait
        // so that it is repeated until the state is right.
        CloseServiceHandle(OpenSCManagerW(nullptr, nullptr, SC_MANAGER_CONNECT));
        return machine.state(service) == SERVICE_RUNNING && machine.running().size() == 1 &&
               machine.running("services.exe").size() == 1;
    }));
    CHECK(control(service, SERVICE_CONTROL_STOP) == ERROR_SUCCESS);
    CHECK(machine.waitFor(
        [&] { return machine.running().empty() && machine.running("services.exe").empty(); }));
}

TEST_CASE("services don't outlive their machine") {
    const ServiceMachine machine;
    const auto service = machine.create(L"Last");
    REQUIRE(start(service) == ERROR_SUCCESS);
    // Copied before the folder is deleted, because the loop still has to ask for this process
    // afterwards.
    const auto process = platform::findService(L"Last")->process.value();
    CHECK(machine.waitFor([&] {
        std::error_code isWritten;
        // Repeated because running processes may write new files during the removal. The error
        // code keeps a failed attempt from throwing, and the next round tries again.
        std::filesystem::remove_all(machine.folder(), isWritten);
        return !platform::isRunning(process);
    }));
}

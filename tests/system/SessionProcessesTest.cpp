#include <chrono>
#include <cstdlib>

#include <catch2/catch.hpp>

#include "common/ScopedHandle.h"
#include "platform/machine/SessionChanges.h"
#include "platform/state/Sessions.h"
#include "platform/system/Identity.h"
#include "platform/system/Journal.h"
#include "support/TestMachine.h"
#include "system/SessionProcesses.h"
#include "system/Sessions.h"
#include "system/Users.h"

using namespace common;

namespace {

std::wstring fullName(const platform::Account& account) {
    return account.domain + L'\\' + account.name;
}

DWORD sessionOf(DWORD processId) {
    DWORD session = wts::noSession;
    CHECK(ProcessIdToSessionId(processId, &session));
    return session;
}

} // namespace

TEST_CASE("The starting session is the console's, or the remote one that still belongs to its user") {
    const TestMachine machine;
    const auto user = platform::accounts().front();
    const auto console = WTSGetActiveConsoleSessionId();
    const auto remote = platform::signIn(user, true);
    REQUIRE(remote);

    CHECK_FALSE(wts::IsRdpSession(console));
    CHECK(wts::IsRdpSession(*remote));
    CHECK_FALSE(wts::IsRdpSession(77));
    CHECK(wts::GetSessionDomainAndUserName(*remote) == fullName(user));
    CHECK(wts::GetSessionDomainAndUserName(77).empty());

    CHECK(wts::FindStartingSession(L"", 77, true) == console);
    CHECK(wts::FindStartingSession(fullName(user), *remote, false) == *remote);
    CHECK(wts::FindStartingSession(user.name, *remote, false) == wts::noSession);
    // They have come back in another one.
    CHECK(wts::FindStartingSession(fullName(user), 77, false) == *remote);
    CHECK(wts::FindStartingSession(fullName(user), console, false) == *remote);
}

TEST_CASE("The console shows a desktop, a lock screen or a logon screen") {
    const TestMachine machine;
    const auto console = WTSGetActiveConsoleSessionId();
    CHECK(util::getConsoleLogonState() == util::WindowStationState::None);
    // Its page is the logon screen's, too.
    platform::journal(platform::ctrlAltDel);
    REQUIRE(wts::FindProcessInSession(console, L"LogonUI.exe") != wts::noProcess);
    CHECK(util::getConsoleLogonState() == util::WindowStationState::None);
    REQUIRE(platform::lockSession(console));
    CHECK(util::getConsoleLogonState() == util::WindowStationState::Lock);
    REQUIRE(platform::signOut(console));
    CHECK(util::getConsoleLogonState() == util::WindowStationState::Logon);

    // Whose user sits elsewhere.
    const auto user = platform::accounts().front();
    const auto remote = platform::signIn(user, true);
    REQUIRE(remote);
    setenv("MACHINE_TOKEN", platform::toText({user.sid, *remote, false}).c_str(), 1);
    CHECK(util::getConsoleLogonState() == util::WindowStationState::None);
    REQUIRE(platform::lockSession(*remote));
    CHECK(util::getConsoleLogonState() == util::WindowStationState::Lock);
    unsetenv("MACHINE_TOKEN");
}

TEST_CASE("A program is started as the user or the system account of a session") {
    const TestMachine machine;
    const auto console = WTSGetActiveConsoleSessionId();
    for (const bool asSystem : {false, true}) {
        wts::StartedProcess started;
        REQUIRE(wts::RunProcessWithSimilarUser(console, asSystem ? L"WINLOGON.exe" : L"explorer.exe",
                                               "/bin/sleep", L"sleep 100", started));
        CHECK(started.sessionId == console);
        CHECK(wts::GetProcessImagePath(started.processId).filename() == "sleep");

        const ScopedHandle process(OpenProcess(PROCESS_ALL_ACCESS, FALSE, started.processId));
        ScopedHandle token;
        REQUIRE(OpenProcessToken(process.get(), TOKEN_QUERY, token.receive()));
        TOKEN_ELEVATION elevation{};
        DWORD size = 0;
        REQUIRE(GetTokenInformation(token.get(), TokenElevation, &elevation, sizeof(elevation), &size));
        CHECK(elevation.TokenIsElevated == asSystem);

        CHECK(wts::FindProcessInSession(console, L"SLEEP") == started.processId);
        CHECK(wts::FindProcessInSession(0, L"sleep") == wts::noProcess);
        CHECK(wts::KillProcessAsync(started.processId));
        CHECK(WaitForSingleObject(process.get(), 20000) == WAIT_OBJECT_0);
        CHECK_FALSE(wts::KillProcessAsync(started.processId));
    }
    wts::StartedProcess none;
    CHECK_FALSE(wts::RunProcessWithSimilarUser(console, L"missing.exe", "/bin/sleep", L"sleep 100", none));
    CHECK(none.processId == wts::noProcess);
    CHECK_FALSE(wts::KillProcessAsync(wts::noProcess));
}

TEST_CASE("A session without a logon process is given some time, then any will do") {
    const TestMachine machine;
    PROCESS_INFORMATION information{};
    const auto start = std::chrono::steady_clock::now();
    REQUIRE(wts::CreateProcessInSession(77, L"/bin/sleep 100", information));
    CHECK(std::chrono::steady_clock::now() - start >= std::chrono::milliseconds(750));
    const ScopedHandle process(information.hProcess), thread(information.hThread);
    CHECK(sessionOf(information.dwProcessId) == WTSGetActiveConsoleSessionId());
    TerminateProcess(process.get(), 0);
}

TEST_CASE("Processes are ended by their file, or by name in one company's folder") {
    const TestMachine machine;
    const auto start = [&](const char* company) {
        const auto folder = machine.folder() / company;
        std::filesystem::create_directories(folder);
        std::filesystem::copy_file("/bin/sleep", folder / "Agent.exe");
        wts::StartedProcess started;
        REQUIRE(wts::RunProcess(L'"' + (folder / "Agent.exe").wstring() + L"\" 100", started));
        return started.processId;
    };
    const auto isRunning = [](DWORD id) {
        const ScopedHandle process(OpenProcess(PROCESS_TERMINATE, FALSE, id));
        return process.isValid() && WaitForSingleObject(process.get(), 0) == WAIT_TIMEOUT;
    };
    const auto waitForEnd = [&](DWORD id) {
        const ScopedHandle process(OpenProcess(PROCESS_QUERY_INFORMATION, FALSE, id));
        return WaitForSingleObject(process.get(), 20000) == WAIT_OBJECT_0;
    };
    const auto acme = start("acme"), other = start("other");

    // The name is looked up in the work folder.
    const auto before = std::filesystem::current_path();
    std::filesystem::current_path(machine.folder() / "acme");
    CHECK(wts::KillProcessByNameUnderCompanyId(L"Agent.exe", "acme"));
    std::filesystem::current_path(before);
    CHECK(waitForEnd(acme));
    CHECK(isRunning(other));

    CHECK_FALSE(wts::KillProcessesByPath(""));
    CHECK_FALSE(wts::KillProcessesByPath(machine.folder() / "acme" / "Agent.exe"));
    CHECK(isRunning(other));
    CHECK(wts::KillProcessesByPath(machine.folder() / "acme" / ".." / "other" / "Agent.exe"));
    CHECK(waitForEnd(other));
}

TEST_CASE("An administrator is one whatever his token says at the moment") {
    const TestMachine machine;
    CHECK(util::isUserAdmin(nullptr));

    const auto guest = platform::putAccount(L"guest", false);
    const auto session = platform::signIn(guest, true);
    REQUIRE(session);
    const ScopedHandle explorer(
        OpenProcess(PROCESS_ALL_ACCESS, FALSE, wts::FindProcessInSession(*session, L"explorer.exe")));
    ScopedHandle token;
    REQUIRE(OpenProcessToken(explorer.get(), TOKEN_QUERY, token.receive()));
    CHECK_FALSE(util::isUserAdmin(token.get()));
}

TEST_CASE("A user name is split at what it has, or completed by the system") {
    const TestMachine machine;
    const auto user = platform::accounts().front();
    const struct {
        std::wstring full, domain, account;
    } cases[] = {
        {L"OFFICE\\anna", L"OFFICE", L"anna"}, {L"anna@office.example", L"office.example", L"anna"},
        {user.name, user.domain, user.name},   {L"nobody-here", L"", L"nobody-here"},
        {L"SYSTEM", L"", L"SYSTEM"},
    };
    for (const auto& expected : cases) {
        std::wstring domain = L"before", account;
        util::splitUserName(std::string(expected.full.begin(), expected.full.end()), domain, account);
        CHECK(domain == expected.domain);
        CHECK(account == expected.account);
    }
}

/*
 * Checks sessions, accounts, the shell and settings directly through the platform functions and
 * the WTS API, without services. Each test builds a TestMachine, changes who is signed in and then
 * looks at the sessions and shell processes that result. Session 0 belongs to the services, so a
 * machine with one user or one logon screen has two sessions. Session numbers grow within a test,
 * and the expected numbers depend on the order of the calls before them.
 */
#include "platform/state/Sessions.h"

#include <catch2/catch.hpp>

#include "platform/machine/SessionChanges.h"
#include "platform/state/Database.h"
#include "platform/state/Settings.h"
#include "platform/system/Identity.h"
#include "platform/system/Launch.h"
#include "platform/system/Shutdown.h"
#include "support/TestMachine.h"
#include "windows.h"
#include "wtsapi32.h"

using namespace platform;

namespace {

// Returns "failed" instead of ending the test, so that a test can ask for a session that doesn't
// exist.
std::wstring text(DWORD session, WTS_INFO_CLASS what) {
    LPWSTR value = nullptr;
    DWORD bytes = 0;
    if (!WTSQuerySessionInformationW(WTS_CURRENT_SERVER_HANDLE, session, what, &value, &bytes))
        return L"failed";
    // The size in bytes includes the terminating null, which the subtraction removes. An empty
    // name is sizeof(WCHAR) bytes long and gives 1 - 1 = 0 characters.
    std::wstring text(value, bytes / sizeof(WCHAR) - 1);
    WTSFreeMemory(value);
    return text;
}

// The size must match T exactly, so a wrong type for the requested class fails here instead of
// reading past the value. The number is copied before its memory is freed.
template <typename T>
T number(DWORD session, WTS_INFO_CLASS what) {
    LPWSTR value = nullptr;
    DWORD bytes = 0;
    REQUIRE(WTSQuerySessionInformationW(WTS_CURRENT_SERVER_HANDLE, session, what, &value, &bytes));
    REQUIRE(bytes == sizeof(T));
    const T number = *reinterpret_cast<T*>(value);
    WTSFreeMemory(value);
    return number;
}

// Keeps the order of shellProcesses, which the comparisons below rely on.
std::vector<std::wstring> shellOf(DWORD session) {
    std::vector<std::wstring> names;
    for (const auto& process : shellProcesses()) {
        if (process.session == session) names.push_back(process.name);
    }
    return names;
}

using Names = std::vector<std::wstring>;

} // namespace

TEST_CASE("a new machine has an administrator at its console") {
    const TestMachine machine;
    const DWORD console = WTSGetActiveConsoleSessionId();
    CHECK(console == 1);
    CHECK(text(console, WTSWinStationName) == L"Console");
    CHECK(text(console, WTSDomainName) == computerName());
    CHECK(number<WTS_CONNECTSTATE_CLASS>(console, WTSConnectState) == WTSActive);
    // Protocol 0 means the console and 2 a remote desktop connection.
    CHECK(number<WORD>(console, WTSClientProtocolType) == 0);
    const auto user = findAccount(L".", text(console, WTSUserName));
    REQUIRE(user);
    CHECK(user->administrator);
    CHECK(text(7, WTSUserName) == L"failed");

    WTS_SESSION_INFOW* sessions = nullptr;
    DWORD count = 0;
    REQUIRE(WTSEnumerateSessionsW(WTS_CURRENT_SERVER_HANDLE, 0, 1, &sessions, &count));
    REQUIRE(count == 2);
    CHECK(sessions[0].State == WTSDisconnected);
    CHECK(std::wstring(sessions[0].pWinStationName) == L"Services");
    CHECK(sessions[1].SessionId == console);
    CHECK(std::wstring(sessions[1].pWinStationName) == L"Console");
    // One call frees the whole array, including the station names that its entries point to.
    WTSFreeMemory(sessions);
}

TEST_CASE("the shell follows what the user does") {
    const TestMachine machine;
    // A copy, because the user is needed again after the session has ended.
    const auto user = *consoleSession()->user;
    CHECK(shellOf(0).empty());
    CHECK(shellOf(1) == Names{L"winlogon.exe", L"explorer.exe"});
    CHECK_FALSE(unlockSession(1));
    CHECK(lockSession(1));
    CHECK_FALSE(lockSession(1));
    CHECK(shellOf(1) == Names{L"winlogon.exe", L"explorer.exe", L"LogonUI.exe"});
    CHECK_FALSE(signIn(user, false));

    // Index 1 is explorer.exe: session 0 has no shell, and winlogon.exe comes first in session 1,
    // as checked above.
    const auto explorer = shellProcesses()[1];
    REQUIRE(findShellProcess(explorer.id));
    CHECK(signOut(1));
    CHECK_FALSE(findShellProcess(explorer.id));
    const DWORD console = WTSGetActiveConsoleSessionId();
    // Signing out ends session 1, and the console gets a logon screen in a new session, which has
    // no user yet.
    CHECK(console == 2);
    CHECK(text(console, WTSUserName).empty());
    CHECK(shellOf(console) == Names{L"winlogon.exe", L"LogonUI.exe"});
    CHECK_FALSE(lockSession(console));
    CHECK_FALSE(signOut(console));
    // The logon screen's session becomes the user's, so the number stays the same.
    CHECK(signIn(user, false) == console);
    CHECK(shellOf(console) == Names{L"winlogon.exe", L"explorer.exe"});

    const auto remote = signIn(putAccount(L"guest", false), true);
    REQUIRE(remote);
    CHECK(number<WORD>(*remote, WTSClientProtocolType) == 2);
    CHECK(WTSGetActiveConsoleSessionId() == console);
    CHECK(signOut(*remote));
    CHECK(sessions().size() == 2);
}

TEST_CASE(
    "whoever signs out of a session without the console leaves no logon screen, and one comes back to "
    "theirs") {
    const TestMachine machine;
    const auto first = *consoleSession()->user, second = putAccount(L"guest", false);
    REQUIRE(switchUser(second) == 2);
    // Session 1 had lost the console to session 2, so nothing has to replace it. Sessions 0 and 2
    // remain.
    CHECK(signOut(1));
    CHECK(sessions().size() == 2);

    // The first user's old session has ended, so they get the new number 3 instead of returning to
    // 1.
    REQUIRE(switchUser(first) == 3);
    CHECK(signOut(3));
    // The second user returns to their waiting session 2, and the logon screen that followed
    // session 3 disappears with its session.
    CHECK(signIn(second, false) == 2);
    CHECK(sessions().size() == 2);
}

TEST_CASE("a logon screen's programs end with it when another user takes the console") {
    const TestMachine machine;
    const auto first = *consoleSession()->user, second = putAccount(L"guest", false);
    REQUIRE(switchUser(second));
    REQUIRE(signOut(consoleSession()->id));
    const auto program = machine.folder() / "client.exe";
    std::filesystem::copy_file("/bin/sleep", program);
    std::shared_ptr<HostProcess> process;
    // Runs as the system in the logon screen's session and would sleep for 100 seconds. If it ends
    // within the 5 seconds below, the end of the session was the cause.
    REQUIRE(launch({{program.wstring(), L"100"}, systemIdentity(consoleSession()->id)}, process) ==
            ERROR_SUCCESS);
    CHECK(signIn(first, false) == 1);
    CHECK(process->wait(std::chrono::seconds(5)) == true);
    CHECK(sessions().size() == 2);
}

TEST_CASE("no program starts in a session that is ending, or has ended") {
    const TestMachine machine;
    const HANDLE token = openToken(processIdentity());
    // Returns the error code of one attempt. The command is a local array because the call may
    // write into it.
    const auto start = [&] {
        STARTUPINFOW startup{};
        PROCESS_INFORMATION process{};
        wchar_t command[] = L"/bin/true";
        if (!CreateProcessAsUserW(token, nullptr, command, nullptr, nullptr, FALSE, 0, nullptr, nullptr,
                                  &startup, &process))
            return GetLastError();
        CloseHandle(process.hProcess);
        CloseHandle(process.hThread);
        return ERROR_SUCCESS;
    };
    CHECK(start() == ERROR_SUCCESS);
    const auto session = processIdentity().session;
    closeSession(session);
    CHECK(start() == ERROR_SHUTDOWN_IN_PROGRESS);
    // Removes the session's record completely. A session that is unknown has to give the same
    // answer as one that is ending.
    database::run("DELETE FROM session WHERE id = ?", session);
    CHECK(start() == ERROR_SHUTDOWN_IN_PROGRESS);
    CloseHandle(token);
}

TEST_CASE("a password is checked and an account found by either name") {
    const TestMachine machine;
    const auto guest = putAccount(L"J\u00fcrgen", false);
    CHECK(isPassword(guest, L""));
    setPassword(guest, L"gr\u00fcn");
    CHECK(isPassword(guest, L"gr\u00fcn"));
    CHECK_FALSE(isPassword(guest, L""));
    CHECK_FALSE(isPassword(guest, L"gr\u00fcN"));
    CHECK(findAccount(computerName(), L"J\u00dcRGEN")->sid == guest.sid);
    CHECK_FALSE(findAccount(L"ELSEWHERE", L"J\u00fcrgen"));
    // The name exists already, so no second account is made: the SID stays and only the
    // administrator flag changes.
    CHECK(putAccount(L"J\u00dcRGEN", true).sid == guest.sid);
    CHECK(findAccount(guest.sid)->administrator);
    CHECK(findAccount(L"", L"system")->sid == L"S-1-5-18");
}

TEST_CASE("the answer to the consent prompt is a setting") {
    const TestMachine machine;
    CHECK(consentAnswer() == ERROR_SUCCESS);
    CHECK(setSetting("consent", "decline"));
    CHECK(consentAnswer() == ERROR_CANCELLED);
    // A number is taken as the error code itself, and 740 is ERROR_ELEVATION_REQUIRED.
    CHECK(setSetting("consent", "740"));
    CHECK(consentAnswer() == ERROR_ELEVATION_REQUIRED);
    // Catch2 repeats the test for each of these values. A refused value must leave the earlier
    // setting in force.
    const auto wrong = GENERATE("", "0", "maybe", "5x", "-1");
    CHECK_FALSE(setSetting("consent", wrong));
    CHECK(consentAnswer() == ERROR_ELEVATION_REQUIRED);
    CHECK_FALSE(setSetting("computer-sid", "S-1"));
}

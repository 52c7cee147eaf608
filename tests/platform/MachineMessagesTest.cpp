#include "platform/desktop/MachineMessages.h"

#include <catch2/catch.hpp>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <optional>
#include <string>

#include "platform/system/Identity.h"
#include "support/ForkedProcess.h"
#include "support/TestMachine.h"
#include "winuser.h"
#include "wtsapi32.h"

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

const ForkedProcess::Tell* tell;

// Reports each message as its number and first parameter.
LRESULT tellMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    (*tell)(std::to_string(message) + " " + std::to_string(wParam));
    return DefWindowProcW(window, message, wParam, lParam);
}

HWND makeWindow() {
    WNDCLASSW windowClass{};
    windowClass.lpfnWndProc = tellMessage;
    windowClass.lpszClassName = L"Listener";
    RegisterClassW(&windowClass);
    return CreateWindowExW(0, L"Listener", L"", 0, 0, 0, 0, 0, nullptr, nullptr, nullptr, nullptr);
}

// A process with a window in a session. It handles messages until the window is closed.
struct Listener : ForkedProcess {
    explicit Listener(DWORD session, std::optional<DWORD> notifications = {})
        : ForkedProcess([&](const Tell& tellTest) {
              tell = &tellTest;
              setenv(platform::identityVariable.data(), toText(platform::systemIdentity(session)).c_str(), 1);
              const HWND window = makeWindow();
              if (notifications) WTSRegisterSessionNotification(window, *notifications);
              tellTest("ready");
              MSG message;
              while (GetMessageW(&message, window, 0, 0) > 0) DispatchMessageW(&message);
              return 5;
          }) {
        REQUIRE(hear() == "ready");
    }
};

std::string heard(UINT message, WPARAM wParam) {
    return std::to_string(message) + " " + std::to_string(wParam);
}

std::size_t sockets(const TestMachine& machine) {
    const std::filesystem::directory_iterator files(machine.folder() / "windows");
    return static_cast<std::size_t>(std::distance(begin(files), end(files)));
}

} // namespace

TEST_CASE("session changes reach the windows that asked for them") {
    const TestMachine machine;
    Listener own(1, NOTIFY_FOR_THIS_SESSION);
    Listener all(2, NOTIFY_FOR_ALL_SESSIONS);
    Listener none(1);
    platform::postToSession(1, WM_WTSSESSION_CHANGE, WTS_SESSION_LOCK, 1);
    platform::postToSession(2, WM_WTSSESSION_CHANGE, WTS_SESSION_UNLOCK, 2);
    CHECK(platform::postToSession(1, WM_USER, 1, 0) == 2);
    CHECK(platform::postToSession(2, WM_USER, 2, 0) == 1);

    CHECK(own.hear() == heard(WM_WTSSESSION_CHANGE, WTS_SESSION_LOCK));
    CHECK(own.hear() == heard(WM_USER, 1));
    CHECK(all.hear() == heard(WM_WTSSESSION_CHANGE, WTS_SESSION_LOCK));
    CHECK(all.hear() == heard(WM_WTSSESSION_CHANGE, WTS_SESSION_UNLOCK));
    CHECK(all.hear() == heard(WM_USER, 2));
    CHECK(none.hear() == heard(WM_USER, 1));
}

TEST_CASE("a process can be addressed until it ends, and leaves nothing behind") {
    const TestMachine machine;
    Listener orderly(1), killed(1), listening(1);
    const auto orderlyId = static_cast<DWORD>(orderly.id()), killedId = static_cast<DWORD>(killed.id());
    CHECK(platform::postToProcess(orderlyId, WM_CLOSE, 0, 0));
    CHECK(orderly.hear() == heard(WM_CLOSE, 0));
    CHECK(orderly.wait() == 5);
    CHECK(sockets(machine) == 2);
    CHECK_FALSE(platform::postToProcess(orderlyId, WM_USER, 0, 0));

    killed.signal(SIGKILL);
    killed.wait();
    CHECK_FALSE(platform::postToProcess(killedId, WM_USER, 0, 0));
    CHECK(sockets(machine) == 1);
    CHECK(platform::postToProcess(static_cast<DWORD>(listening.id()), WM_USER, 3, 0));
    CHECK(listening.hear() == heard(WM_USER, 3));
}

TEST_CASE("a process that hangs does not hold the others up") {
    const TestMachine machine;
    Listener hanging(1), listening(1);
    hanging.signal(SIGSTOP);
    constexpr int messages = 15;
    const auto start = Clock::now();
    for (int i = 0; i < messages; ++i) platform::postToSession(1, WM_USER, i, 0);
    CHECK(Clock::now() - start < 10s);
    for (int i = 0; i < messages; ++i) CHECK(listening.hear() == heard(WM_USER, i));
    hanging.signal(SIGCONT);
    CHECK(hanging.hear() == heard(WM_USER, 0));
}

TEST_CASE("SIGTERM closes the windows, and does not cut short what follows") {
    const TestMachine machine;
    ForkedProcess process([](const ForkedProcess::Tell& tellTest) {
        tell = &tellTest;
        const HWND window = makeWindow();
        tellTest("ready");
        MSG message;
        while (GetMessageW(&message, window, 0, 0) > 0) DispatchMessageW(&message);
        raise(SIGTERM);
        tellTest("saved");
        return 0;
    });
    REQUIRE(process.hear() == "ready");
    process.signal(SIGTERM);
    CHECK(process.hear() == heard(WM_CLOSE, 0));
    CHECK(process.hear() == "saved");
    CHECK(process.wait() == 0);
}

TEST_CASE("SIGTERM ends a process that has no window any more and was never asked to close") {
    const TestMachine machine;
    ForkedProcess process([](const ForkedProcess::Tell& tellTest) {
        tell = &tellTest;
        DestroyWindow(makeWindow());
        raise(SIGTERM);
        return 0;
    });
    CHECK(process.wait() == -SIGTERM);
}

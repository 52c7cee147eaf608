#include "winuser.h"

#include <catch2/catch.hpp>
#include <chrono>
#include <future>
#include <thread>
#include <vector>

#include "processthreadsapi.h"
#include "support/TestMachine.h"
#include "winbase.h"

using namespace std::chrono_literals;

namespace {

std::vector<UINT> handled;

LRESULT noteMessage(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    handled.push_back(message);
    return DefWindowProcW(window, message, wParam, lParam);
}

struct Fixture {
    Fixture() {
        handled.clear();
        WNDCLASSA windowClass{};
        windowClass.lpfnWndProc = noteMessage;
        windowClass.lpszClassName = "Test";
        REQUIRE(RegisterClassA(&windowClass));
        window = makeWindow();
        REQUIRE(window);
    }
    ~Fixture() {
        DestroyWindow(window);
        UnregisterClassA("Test", nullptr);
    }

    static HWND makeWindow() {
        return CreateWindowExA(0, "Test", "", 0, 0, 0, 0, 0, nullptr, nullptr, nullptr, nullptr);
    }

    // Returns all waiting messages.
    static std::vector<UINT> take(HWND filter = nullptr, UINT first = 0, UINT last = 0) {
        std::vector<UINT> messages;
        MSG message;
        while (PeekMessageW(&message, filter, first, last, PM_REMOVE)) messages.push_back(message.message);
        return messages;
    }

    const TestMachine machine;
    HWND window;
};

using Messages = std::vector<UINT>;

} // namespace

TEST_CASE_METHOD(Fixture, "posted messages come first, then the end, then timers") {
    REQUIRE(SetTimer(window, 7, 10, nullptr) == 7);
    std::this_thread::sleep_for(15ms);
    PostQuitMessage(3);
    PostMessageW(window, WM_USER, 0, 0);
    PostThreadMessageW(GetCurrentThreadId(), WM_USER + 1, 0, 0);

    MSG message;
    CHECK(GetMessageW(&message, nullptr, 0, 0) == TRUE);
    CHECK(message.message == WM_USER);
    CHECK(GetMessageW(&message, nullptr, 0, 0) == TRUE);
    CHECK(message.message == WM_USER + 1);
    CHECK(GetMessageW(&message, nullptr, 0, 0) == FALSE);
    CHECK(message.wParam == 3);
    CHECK(GetMessageW(&message, nullptr, 0, 0) == TRUE);
    CHECK(message.message == WM_TIMER);
    CHECK(message.wParam == 7);
    // A late timer sends only one message. After that, its time starts again.
    CHECK(take().empty());
    CHECK(KillTimer(window, 7));
    CHECK_FALSE(KillTimer(window, 7));
}

TEST_CASE_METHOD(Fixture, "a filter leaves the other messages where they are") {
    const HWND other = makeWindow();
    PostMessageW(window, WM_USER, 0, 0);
    PostMessageW(other, WM_USER + 1, 0, 0);
    PostThreadMessageW(GetCurrentThreadId(), WM_USER + 2, 0, 0);
    PostMessageW(window, WM_USER + 3, 0, 0);

    MSG message;
    CHECK(PeekMessageW(&message, other, 0, 0, PM_NOREMOVE));
    CHECK(take(ThreadMessagesOnly) == Messages{WM_USER + 2});
    CHECK(take(nullptr, WM_USER + 3, WM_USER + 4) == Messages{WM_USER + 3});
    CHECK(take(other) == Messages{WM_USER + 1});
    CHECK(take() == Messages{WM_USER});
    DestroyWindow(other);
}

TEST_CASE_METHOD(Fixture, "a window takes its messages along and belongs to its thread") {
    PostMessageW(window, WM_USER, 0, 0);
    std::thread([&] {
        CHECK_FALSE(DestroyWindow(window));
        CHECK(GetLastError() == ERROR_ACCESS_DENIED);
    }).join();
    CHECK_FALSE(UnregisterClassA("Test", nullptr));
    PostMessageW(window, WM_CLOSE, 0, 0);
    PostMessageW(window, WM_USER + 1, 0, 0);

    MSG message;
    while (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) DispatchMessageW(&message);
    CHECK(handled == Messages{WM_USER, WM_CLOSE});
    CHECK_FALSE(PostMessageW(window, WM_USER, 0, 0));
    CHECK(GetLastError() == ERROR_INVALID_WINDOW_HANDLE);
}

TEST_CASE_METHOD(Fixture, "a waiting thread wakes up for a message, and is gone when it has ended") {
    std::promise<DWORD> started;
    std::promise<HWND> made;
    std::thread thread([&] {
        made.set_value(makeWindow());
        started.set_value(GetCurrentThreadId());
        MSG message;
        while (GetMessageW(&message, nullptr, 0, 0) > 0) continue;
    });
    const auto id = started.get_future().get();
    CHECK(PostThreadMessageW(id, WM_QUIT, 0, 0));
    thread.join();
    CHECK_FALSE(PostThreadMessageW(id, WM_USER, 0, 0));
    CHECK_FALSE(PostMessageW(made.get_future().get(), WM_USER, 0, 0));
}

TEST_CASE_METHOD(Fixture, "user data stays with its window") {
    CHECK(SetWindowLongPtrW(window, GWLP_USERDATA, 42) == 0);
    CHECK(GetWindowLongPtrW(window, GWLP_USERDATA) == 42);
    CHECK(GetWindowLongPtrW(nullptr, GWLP_USERDATA) == 0);
}

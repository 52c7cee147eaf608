#include <sys/wait.h>

#include <catch2/catch.hpp>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <thread>

#include "platform/system/Journal.h"
#include "support/Built.h"
#include "support/TestMachine.h"
#include "text/Text.h"
#include "windows.h"
#include "wtsapi32.h"

namespace {

using Message = std::pair<UINT, WPARAM>;
using Messages = std::vector<Message>;

struct Output {
    int result;
    std::string text;
};

const std::string machineCommand = built("tools/machine");

Output machine(const std::string& arguments) {
    std::FILE* const pipe = popen((machineCommand + ' ' + arguments + " 2>&1").c_str(), "r");
    REQUIRE(pipe);
    std::string text;
    for (int c = std::fgetc(pipe); c != EOF; c = std::fgetc(pipe)) text += static_cast<char>(c);
    const int status = pclose(pipe);
    return {WIFEXITED(status) ? WEXITSTATUS(status) : -1, text};
}

// Stores the session messages that a window of this process gets.
class Listener {
public:
    Listener() {
        WNDCLASSA windowClass{};
        windowClass.lpfnWndProc = [](HWND window, UINT message, WPARAM wParam, LPARAM lParam) -> LRESULT {
            if (message == WM_WTSSESSION_CHANGE) heard.emplace_back(message, wParam);
            if (message == WM_ENDSESSION) heard.emplace_back(message, static_cast<DWORD>(lParam));
            return DefWindowProcW(window, message, wParam, lParam);
        };
        windowClass.lpszClassName = "Listener";
        REQUIRE(RegisterClassA(&windowClass));
        _window = CreateWindowExA(0, "Listener", "", 0, 0, 0, 0, 0, nullptr, nullptr, nullptr, nullptr);
        REQUIRE(WTSRegisterSessionNotification(_window, NOTIFY_FOR_THIS_SESSION));
    }
    ~Listener() {
        DestroyWindow(_window);
        UnregisterClassA("Listener", nullptr);
    }

    Messages hear(std::size_t count) {
        const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(20);
        while (heard.size() < count && std::chrono::steady_clock::now() < deadline) {
            MSG message;
            if (PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE)) {
                DispatchMessageW(&message);
            } else {
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            }
        }
        return std::exchange(heard, {});
    }

private:
    static inline Messages heard;
    HWND _window;
};

} // namespace

TEST_CASE("what the user does to the session reaches the windows of another process") {
    const TestMachine folder;
    Listener listener;
    CHECK(machine("lock").result == 0);
    CHECK(machine("lock").result == 1);
    CHECK(machine("unlock").result == 0);
    CHECK(listener.hear(2) ==
          Messages{{WM_WTSSESSION_CHANGE, WTS_SESSION_LOCK}, {WM_WTSSESSION_CHANGE, WTS_SESSION_UNLOCK}});
    CHECK(machine("end-session").result == 0);
    CHECK(listener.hear(1) == Messages{{WM_ENDSESSION, 0}});
    CHECK(machine("sign-out").result == 0);
    CHECK(listener.hear(2) ==
          Messages{{WM_ENDSESSION, ENDSESSION_LOGOFF}, {WM_WTSSESSION_CHANGE, WTS_SESSION_LOGOFF}});
}

TEST_CASE("signing out ends the client's programs and no others") {
    const TestMachine folder;
    const auto start = [&](const char* name) {
        const auto program = folder.folder() / name;
        std::filesystem::copy_file("/bin/sleep", program);
        std::wstring command = program.wstring() + L" 60";
        STARTUPINFOW startup{};
        PROCESS_INFORMATION process{};
        REQUIRE(CreateProcessW(nullptr, command.data(), nullptr, nullptr, FALSE, 0, nullptr, nullptr,
                               &startup, &process));
        CloseHandle(process.hThread);
        return process.hProcess;
    };
    const HANDLE client = start("client.exe");
    const HANDLE shell = start("shell");
    CHECK(machine("processes").text.find("client.exe") != std::string::npos);
    CHECK(machine("sign-out").result == 0);
    // A killed process ends a little later.
    CHECK(WaitForSingleObject(client, 10000) == WAIT_OBJECT_0);
    CHECK(WaitForSingleObject(shell, 0) == WAIT_TIMEOUT);
    CHECK(TerminateProcess(shell, 0));
    CloseHandle(client);
    CloseHandle(shell);
}

TEST_CASE("a program of the client is frozen and killed by its name, and \"watch\" shows it") {
    const TestMachine folder;
    const auto program = (folder.folder() / "VeyradeskSleeper.exe").string();
    std::filesystem::copy("/bin/sleep", program);
    std::wstring command = text::toWide(program + " 100");
    STARTUPINFOW startup{};
    PROCESS_INFORMATION process{};
    REQUIRE(CreateProcessW(nullptr, command.data(), nullptr, nullptr, FALSE, 0, nullptr, nullptr, &startup,
                           &process));
    std::FILE* const watch = popen((machineCommand + " watch json").c_str(), "r");
    REQUIRE(watch);
    const auto next = [&] {
        std::string line;
        for (int c; (c = std::fgetc(watch)) != EOF && c != '\n';) line += static_cast<char>(c);
        return line;
    };
    const auto id = "\"id\":" + std::to_string(process.dwProcessId) + ",\"name\":\"Sleeper\"";
    CHECK_THAT(next(), Catch::Contains(id) && Catch::Contains("\"frozen\":false"));
    CHECK(machine("freeze sleeper").result == 0);
    CHECK_THAT(next(), Catch::Contains(id) && Catch::Contains("\"frozen\":true"));
    CHECK(machine("thaw " + std::to_string(process.dwProcessId)).result == 0);
    CHECK_THAT(next(), Catch::Contains(id) && Catch::Contains("\"frozen\":false"));

    const auto refusal = machine("kill slee");
    CHECK(refusal.result == 1);
    CHECK_THAT(refusal.text, Catch::Contains("there are Sleeper"));
    CHECK(machine("kill Sleeper").result == 0);
    CHECK_THAT(next(), Catch::Contains("\"programs\":[]"));
    CHECK(WaitForSingleObject(process.hProcess, 0) == WAIT_OBJECT_0);
    // The command ends when its reader closes the pipe.
    pclose(watch);
    CloseHandle(process.hThread);
    CloseHandle(process.hProcess);
}

TEST_CASE("a person sees the machine and is told what can't be done") {
    const TestMachine folder;
    platform::journal("The machine would restart now.");
    const auto [arguments, result, text] = GENERATE(table<std::string, int, std::string>({
        {"", 0, "machine sign-out [SESSION]"},
        {"sessions", 0, "Console"},
        {"journal", 0, "MachineCommandTest ("},
        {"journal", 0, "The machine would restart now."},
        {"registry HKLM/software/microsoft/cryptography", 0, "    MachineGuid = \""},
        {"registry HKLM/missing", 1, "there is no key HKLM/missing"},
        {"set consent decline && " + machineCommand + " get consent", 0, "decline\n"},
        {"set consent perhaps", 1, "accept, decline, or an error code"},
        {"lock 5", 1, "there is no session 5"},
        {"lock 1 2", 2, "usage: machine lock [SESSION]"},
        {"consent accept", 1, "nothing asks to run as administrator"},
        {"user .. standard", 1, "can't be the name of a user"},
        {"user \"$(printf 'a\\377')\" standard", 1, "can't be the name of a user"},
        {"user \"J\u00fcrgen M.\" standard && " + machineCommand + " users", 0, "\\J\u00fcrgen M. "},
        {"password \"$(" + machineCommand + " get user)\" < /dev/null", 1, "no password was given"},
        {"fly", 2, "there is no command \"fly\""},
        {"sign-in", 1, "somebody is signed in"},
    }));
    const auto output = machine(arguments);
    INFO(arguments << ": " << output.text);
    CHECK(output.result == result);
    CHECK(output.text.find(text) != std::string::npos);
}

TEST_CASE("without a chosen machine it is that of the ./run which is at work in the same checkout") {
    const TestMachine folder;
    const auto build = folder.folder() / "build";
    std::filesystem::create_directories(build / "tools");
    std::filesystem::create_directories(build / "demo/machine");
    std::filesystem::copy(machineCommand, build / "tools/machine");
    const auto play = [&](const std::string& around) {
        const auto command = "cd " + build.string() +
                             " && env -u MACHINE_DIR HOME=" + folder.folder().string() + ' ' + around +
                             " tools/machine get user 2>&1";
        std::FILE* const pipe = popen(command.c_str(), "r");
        REQUIRE(pipe);
        std::string text;
        for (int c; (c = std::fgetc(pipe)) != EOF;) text += static_cast<char>(c);
        pclose(pipe);
        return text;
    };
    CHECK_THAT(play("flock demo.lock"), !Catch::Contains("No ./run"));
    CHECK(std::filesystem::exists(build / "demo/machine/machine.db"));
    CHECK_THAT(play(""), Catch::StartsWith("No ./run is at work here; this is the machine in " +
                                           (folder.folder() / ".local").string()));
}

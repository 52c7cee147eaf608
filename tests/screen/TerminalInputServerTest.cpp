#include <unistd.h>

#include <catch2/catch.hpp>
#include <csignal>
#include <thread>

#include "platform/machine/SessionChanges.h"
#include "platform/system/Identity.h"
#include "screen/input/IQDMTerminalInputServer.h"
#include "screen/input/InputHook.h"
#include "support/Built.h"
#include "support/CustomerHand.h"
#include "support/Editor.h"
#include "support/ForkedProcess.h"
#include "support/InputWitness.h"
#include "support/MachineScreen.h"
#include "support/ScreenSession.h"
#include "support/TestMachine.h"

namespace {

using Mouse = CQDMMouseEventArgs;

constexpr int keyA = 65, shift = 80, backspace = 35;
// The events when these keys and the left button are released.
const std::string released = "-b1 -22 -50 ";

// Plays the technician's mouse and keyboard. The keys have the numbers of the protocol.
struct Technician {
    const std::unique_ptr<IQDMTerminalInputServer> server = CreateTerminalInputServer();

    DWORD key(int number, bool isDown) const {
        CQDMKeyboardEventArgs event;
        event.action = 4 + isDown;
        event.key = number;
        return server->OnKeyboardEvent(event);
    }
    void type(int character) const {
        CQDMKeyboardEventArgs event;
        event.character = character;
        for (const int action : {5, 4}) {
            event.action = action;
            server->OnKeyboardEvent(event);
        }
    }
    DWORD mouse(int action, int button, int x = 100, int y = 100) const {
        Mouse event;
        event.action = action;
        event.button = button;
        event.x = x;
        event.y = y;
        return server->OnMouseEvent(event);
    }
};

std::string pointer() {
    return outputOf("xdotool getmouselocation | cut -d' ' -f1,2");
}

} // namespace

TEST_CASE("Whatever ends the control, nothing stays pressed") {
    const TestMachine machine;
    const MachineScreen screen;
    InputWitness witness(machine.folder());
    const Technician technician;
    auto& server = *technician.server;
    CHECK(technician.key(keyA, true) == QDMFailure);
    const auto holdAll = [&] {
        technician.key(shift, true);
        technician.key(backspace, true);
        technician.mouse(Mouse::Press, Mouse::Left);
        CHECK(witness.next("+50 +22 m +b1 ") == "+50 +22 m +b1 ");
    };

    REQUIRE(server.Start());
    holdAll();
    server.ReleasePressedButtons();
    CHECK(witness.next(released) == released);
    holdAll();
    server.Stop();
    // Start again without waiting for the end.
    CHECK(server.Start());
    CHECK(witness.next(released) == released);
    holdAll();
    server.Stop();
    server.WaitForStop();
    CHECK(witness.next(released) == released);
}

TEST_CASE("The next program lets go of what a killed one has held") {
    const TestMachine machine;
    const MachineScreen screen;
    InputWitness witness(machine.folder());
    constexpr int capsLock = 66;
    CustomerHand().tap(capsLock);
    const auto keyboard = [] {
        return outputOf(
            "xkbcomp -xkb $DISPLAY - 2> /dev/null; xset q | grep -e 'auto repeat:' -e 'Caps Lock'");
    };
    const auto before = keyboard();
    ForkedProcess victim([](const ForkedProcess::Tell&) {
        const Technician technician;
        technician.server->Start();
        technician.type(0x6F22);
        technician.key(shift, true);
        technician.key(backspace, true);
        technician.mouse(Mouse::Press, Mouse::Left);
        return ::pause();
    });
    CHECK(witness.next("+8 -8 +50 +22 m +b1 ") == "+8 -8 +50 +22 m +b1 ");
    CHECK(keyboard() != before);
    victim.signal(SIGKILL);
    victim.wait();

    WNDCLASSW type{};
    type.lpfnWndProc = DefWindowProcW;
    type.lpszClassName = L"next";
    RegisterClassW(&type);
    DestroyWindow(CreateWindowExW(0, L"next", L"", 0, 0, 0, 0, 0, nullptr, nullptr, nullptr, nullptr));
    UnregisterClassW(L"next", nullptr);
    CHECK(witness.next(released) == released);
    CHECK(keyboard() == before);
}

TEST_CASE("The customer's own hand wins, and finds nothing pressed") {
    const TestMachine machine;
    const MachineScreen screen;
    const CustomerHand customer;
    InputWitness witness(machine.folder());
    const Technician technician;
    REQUIRE(technician.server->Start());
    technician.key(shift, true);
    technician.mouse(Mouse::Press, Mouse::Left);
    CHECK(witness.next("+50 m +b1 ") == "+50 m +b1 ");

    // Asks whether input is refused, with a wheel event that changes nothing.
    const auto isRefused = [&] { return technician.mouse(Mouse::Wheel, 0, 0, 0) == QDMLocallyOverridden; };
    const auto start = std::chrono::steady_clock::now();
    customer.moveMouse(50, 0);
    REQUIRE(Installation::waitFor([&] { return !technician.server->IsHolding(); }));
    CHECK(witness.next("-b1 -50 ") == "-b1 -50 ");
    CHECK(isRefused());
    CHECK(technician.mouse(Mouse::Move, 0) == QDMLocallyOverridden);
    CHECK(technician.key(keyA, true) == QDMLocallyOverridden);
    CHECK(technician.mouse(Mouse::Press, Mouse::Right) == QDMLocallyOverridden);
    // The pointer stays at the customer's place.
    CHECK(technician.mouse(Mouse::Release, Mouse::Left, 300, 300) == QDMLocallyOverridden);

    while (isRefused()) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    CHECK(std::chrono::steady_clock::now() - start > std::chrono::milliseconds(1900));
    technician.key(keyA, true);
    technician.key(keyA, false);
    CHECK(witness.next("+38 -38 ") == "+38 -38 ");
    customer.tap(38);
    CHECK(Installation::waitFor(isRefused));
    technician.server->SetLocalInputPriority(false);
    CHECK(technician.key(keyA, true) == QDMSuccess);

    // When the customer's mouse is off, the technician's still works.
    const auto isMovable = [&] {
        const auto before = pointer();
        customer.moveMouse(5, 5);
        return pointer() != before;
    };
    CHECK(isMovable());
    technician.server->EnableLocalInput(false);
    CHECK_FALSE(isMovable());
    technician.mouse(Mouse::Move, 0, 20, 20);
    CHECK(Installation::waitFor([] { return pointer() == "x:20 y:20\n"; }));
    technician.server->EnableLocalInput(true);
    CHECK(isMovable());
}

TEST_CASE("The end of a control leaves the customer's hand known to all others") {
    const TestMachine machine;
    const MachineScreen screen;
    const CQDMTerminalInputHookHelper hand(nullptr);
    REQUIRE(Technician().server->Start());
    CustomerHand().click();
    CHECK(Installation::waitFor([&] { return hand.GetLastLocalTick() != 0; }));
}

TEST_CASE("The customer's own hand wins also over all that a technician has sent before") {
    const TestMachine machine;
    const MachineScreen screen;
    const CustomerHand customer;
    const Technician technician;
    REQUIRE(technician.server->Start());
    for (int i = 0; i < 50'000; ++i) {
        technician.mouse(Mouse::Press, Mouse::Left, i % 700, 20);
        technician.mouse(Mouse::Release, Mouse::Left, i % 700, 20);
    }
    customer.moveMouse(5, 50);
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    const auto place = pointer();
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    CHECK(pointer() == place);
}

TEST_CASE("The customer's held keys repeat as ever, the technician's only when the technician's do") {
    const TestMachine machine;
    const MachineScreen screen;
    runOnHost("xset r on");
    const CustomerHand customer;
    const Editor editor(Editor::Kind::Xterm, machine.folder());
    const Technician technician;
    technician.server->SetLocalInputPriority(false);
    REQUIRE(technician.server->Start());
    constexpr auto holdTime = std::chrono::seconds(1);
    constexpr int keyB = 86, a = 38, c = 54, enter = 36;
    for (int turn = 0; turn < 2; ++turn) {
        customer.press(a);
        std::this_thread::sleep_for(holdTime);
        customer.release(a);
        technician.key(keyB, true);
        std::this_thread::sleep_for(holdTime);
        technician.key(keyB, false);
    }
    customer.tap(c);
    customer.tap(enter);
    CHECK(Installation::waitFor([&] { return editor.text().find('\n') != std::string::npos; }));
    const auto text = editor.text();
    INFO(text);
    CHECK(std::count(text.begin(), text.end(), 'b') == 2);
    CHECK(text.find("aaaab") != std::string::npos);
    CHECK(text.find("aaaabc") != std::string::npos);
}

TEST_CASE("The mouse does what is meant, on this customer's computer") {
    const TestMachine machine;
    const MachineScreen screen("1280x800");
    InputWitness witness(machine.folder());
    const Technician technician;
    REQUIRE(technician.server->Start());
    for (const auto& [x, y] : {std::pair(0, 0), {1, 1}, {640, 401}, {1277, 798}, {1279, 799}}) {
        technician.mouse(Mouse::Move, 0, x, y);
        CHECK(witness.next("m ") == "m ");
        CHECK(pointer() == "x:" + std::to_string(x) + " y:" + std::to_string(y) + "\n");
    }

    // Each event is half a notch.
    for (const int turn : {60, 60, 60, 60, 60, -60, -60}) technician.mouse(Mouse::Wheel, 0, 0, turn);
    CHECK(witness.next("+b4 -b4 +b4 -b4 +b5 -b5 ") == "+b4 -b4 +b4 -b4 +b5 -b5 ");

    // For a left-handed customer, the buttons are exchanged.
    runOnHost("xmodmap -e 'pointer = 3 2 1' 2> /dev/null");
    technician.mouse(Mouse::Press, Mouse::Left);
    technician.mouse(Mouse::Release, Mouse::Left);
    CHECK(witness.next("m +b3 m -b3 ") == "m +b3 m -b3 ");
    runOnHost("xmodmap -e 'pointer = 1 2 3' 2> /dev/null");
    // Here only the buttons of the customer's own mouse are exchanged. The technician's stay.
    runOnHost("xinput set-button-map 'Xvfb mouse' 3 2 1");
    technician.server->SetLocalInputPriority(false);
    CustomerHand().moveMouse(1, 1);
    technician.mouse(Mouse::Press, Mouse::Left);
    technician.mouse(Mouse::Release, Mouse::Left);
    CHECK(witness.next("m +b1 m -b1 ") == "m +b1 m -b1 ");

    // While the computer is locked, the windows get no events.
    const auto session = platform::processIdentity().session;
    // The server looks for another desktop at most every 5 ms.
    constexpr auto longerThanThat = std::chrono::milliseconds(50);
    REQUIRE(platform::lockSession(session));
    std::this_thread::sleep_for(longerThanThat);
    technician.key(keyA, true);
    technician.key(keyA, false);
    technician.mouse(Mouse::Press, Mouse::Left);
    technician.mouse(Mouse::Release, Mouse::Left);
    Mouse last;
    last.wait = true;
    technician.server->OnMouseEvent(last);
    REQUIRE(platform::unlockSession(session));
    std::this_thread::sleep_for(longerThanThat);
    technician.mouse(Mouse::Press, Mouse::Right);
    CHECK(witness.next("m +b3 ") == "m +b3 ");
}

TEST_CASE("A backlog loses moves that another one follows, and nothing else") {
    const TestMachine machine;
    const MachineScreen screen;
    InputWitness witness(machine.folder());
    const Technician technician;
    REQUIRE(technician.server->Start());
    // Characters without a key take time, so other events collect meanwhile.
    for (int character = 0x4E00; character < 0x4E20; ++character) technician.type(character);
    witness.next("+8 ");
    for (int x = 0; x < 10'000; ++x) technician.mouse(Mouse::Move, 0, x % 1000, 10);
    technician.mouse(Mouse::Press, Mouse::Left, 700, 300);
    technician.mouse(Mouse::Release, Mouse::Left, 710, 300);
    std::string all;
    while (all.find("-b1") == std::string::npos) all += witness.next("m ");
    CHECK(all.substr(all.find("m ")) == "m +b1 m -b1 ");
}

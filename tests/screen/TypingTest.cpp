#include <catch2/catch.hpp>

#include "screen/input/IQDMTerminalInputServer.h"
#include "support/CustomerHand.h"
#include "support/Editor.h"
#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/ScreenSession.h"
#include "text/Text.h"

namespace {

void type(IQDMTerminalInputServer& server, const std::string& text) {
    CQDMKeyboardEventArgs event;
    for (const auto character : text::toWide(text)) {
        event.character = static_cast<int>(character);
        for (const int action : {5, 4}) {
            event.action = action;
            CHECK(server.OnKeyboardEvent(event) == 0);
        }
    }
}

void hold(IQDMTerminalInputServer& server, int key, bool isDown) {
    CQDMKeyboardEventArgs event;
    event.action = 4 + isDown;
    event.key = key;
    CHECK(server.OnKeyboardEvent(event) == 0);
}

void press(IQDMTerminalInputServer& server, std::initializer_list<int> keys) {
    CQDMKeyboardEventArgs event;
    for (const int action : {5, 4}) {
        event.action = action;
        for (const int key : keys) {
            event.key = key;
            server.OnKeyboardEvent(event);
        }
    }
}

// Makes the editor save its text.
void finish(IQDMTerminalInputServer& server, Editor::Kind kind) {
    constexpr int enter = 56, ctrl = 98, s = 66;
    if (kind == Editor::Kind::Xterm) {
        press(server, {enter});
    } else {
        press(server, {ctrl, s});
    }
}

} // namespace

TEST_CASE("Text arrives as it was typed, whatever the customer's keyboard writes") {
    struct Case {
        Editor::Kind editor;
        const char* layout;
        bool isCapsLocked;
    };
    const auto [kind, layout, isCapsLocked] = GENERATE(values<Case>({
        {Editor::Kind::Xterm, "us", true},
        {Editor::Kind::Xterm, "de", false},
        {Editor::Kind::Xterm, "ru,us", true},
        {Editor::Kind::FeatherPad, "us", false},
        {Editor::Kind::FeatherPad, "de", true},
        {Editor::Kind::FeatherPad, "ru,us", false},
        // The customer uses the second layout.
        {Editor::Kind::Xterm, "us,ru -option grp:menu_toggle", false},
        {Editor::Kind::FeatherPad, "us,ru -option grp:menu_toggle", true},
    }));
    INFO(layout);
    const TestMachine machine;
    const MachineScreen screen("1024x768");
    runOnHost("setxkbmap " + std::string(layout));
    constexpr int capsLock = 66, menu = 135;
    const CustomerHand customer;
    customer.tap(menu);
    if (isCapsLocked) customer.tap(capsLock);
    const auto keyboard = [] {
        return outputOf("xkbcomp -xkb $DISPLAY - 2> /dev/null; xset q | grep 'Caps Lock'");
    };
    const auto before = keyboard();
    const Editor editor(kind, machine.folder());
    const auto server = CreateTerminalInputServer();
    server->SetLocalInputPriority(false);
    REQUIRE(server->Start());

    const std::string text = "Aß€漢é😀z, \"Naïve\" {x|y} @ ~100% Привет", shifted = "好？！Éa";
    type(*server, text);
    // An input method sends these characters while the technician holds Shift.
    constexpr int leftShift = 80;
    hold(*server, leftShift, true);
    type(*server, shifted);
    hold(*server, leftShift, false);
    finish(*server, kind);
    CHECK(editor.text(text + shifted + "\n") == text + shifted + "\n");
    // The customer's keyboard has its old state again.
    CHECK(Installation::waitFor([&] { return keyboard() == before; }, std::chrono::seconds(10)));
}

TEST_CASE("Keys that are sent by their place follow Caps Lock") {
    const auto kind = GENERATE(Editor::Kind::Xterm, Editor::Kind::FeatherPad);
    const bool isTechnicians = GENERATE(false, true);
    INFO(isTechnicians);
    const TestMachine machine;
    const MachineScreen screen("1024x768");
    const Editor editor(kind, machine.folder());
    const auto server = CreateTerminalInputServer();
    server->SetLocalInputPriority(false);
    REQUIRE(server->Start());
    constexpr int a = 65, b = 86, one = 23, leftShift = 80, capsLock = 64, customersCapsLock = 66;
    if (isTechnicians) {
        press(*server, {capsLock});
    } else {
        CustomerHand().tap(customersCapsLock);
    }
    press(*server, {a});
    press(*server, {leftShift, b});
    press(*server, {one});
    type(*server, "aB€");
    press(*server, {b});
    finish(*server, kind);
    CHECK(editor.text("Ab1aB€B\n") == "Ab1aB€B\n");
}

TEST_CASE("A key that is held while the customer changes the layout does not stay down") {
    const TestMachine machine;
    const MachineScreen screen("1024x768");
    const auto server = CreateTerminalInputServer();
    server->SetLocalInputPriority(false);
    REQUIRE(server->Start());
    const auto isDown = [](bool expected) {
        const auto look = [&] {
            const auto state = outputOf("xinput query-state 'Virtual core XTEST keyboard'");
            return (state.find("=down") != std::string::npos) == expected;
        };
        return Installation::waitFor(look, std::chrono::seconds(10));
    };
    CQDMKeyboardEventArgs euro;
    euro.character = 0x20AC;
    euro.action = 5;
    server->OnKeyboardEvent(euro);
    CHECK(isDown(true));
    runOnHost("setxkbmap de");
    constexpr int a = 65;
    press(*server, {a});
    euro.action = 4;
    server->OnKeyboardEvent(euro);
    CHECK(isDown(false));
}

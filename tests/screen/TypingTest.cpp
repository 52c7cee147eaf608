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
        // The customer has changed to the second one.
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

    const std::string text = "Aß€漢é😀z, \"Naïve\" {x|y} @ ~100% Привет";
    type(*server, text);
    constexpr int enter = 56, ctrl = 98, s = 66;
    if (kind == Editor::Kind::Xterm) {
        press(*server, {enter});
    } else {
        press(*server, {ctrl, s});
    }
    CHECK(editor.text(text + "\n") == text + "\n");
    // The customer finds the keyboard as it was.
    CHECK(Installation::waitFor([&] { return keyboard() == before; }, std::chrono::seconds(10)));
}

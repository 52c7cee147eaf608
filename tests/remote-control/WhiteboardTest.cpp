/*
 * Shows the whiteboard over a window that logs its clicks, and checks that the board stays visible
 * there while the click reaches the window below.
 */
#include "remote-control/Whiteboard.h"

#include <catch2/catch.hpp>
#include <cstdio>
#include <memory>

#include "support/Installation.h"
#include "support/MachineScreen.h"
#include "support/ScreenSession.h"
#include "support/TestMachine.h"

TEST_CASE("The whiteboard lies above all windows, and clicks go through it") {
    const TestMachine machine;
    // Declared before the screen and so destroyed after it: pclose() waits for the program, which
    // ends only when its screen is gone.
    std::unique_ptr<std::FILE, decltype(&pclose)> program(nullptr, &pclose);
    // The program ends with the screen.
    const MachineScreen screen("400x300");
    const auto events = (machine.folder() / "events").string();
    program.reset(popen(
        ("exec setpriv --pdeathsig TERM stdbuf -oL xev -geometry 300x200 -event button > " + events).c_str(),
        "w"));
    const std::string window = "xdotool search --sync --onlyvisible --name 'Event Tester' ";
    runOnHost(window + "windowmove 0 0");

    rc::Whiteboard board;
    REQUIRE(board.init());
    REQUIRE(board.setBoardSize(100, 100, 50, 50));
    REQUIRE(board.show());
    REQUIRE(board.drawRectangle(0, 0, 50, 50, 200, 50, 50));
    // The window is raised after the board was shown, so the board has to stay on top by itself.
    runOnHost(window + "windowactivate --sync windowraise");
    const auto isSeen = [] {
        return outputOf("import -window root -crop 1x1+120+120 txt:-").find("srgb(200,50,50)") !=
               std::string::npos;
    };
    CHECK(Installation::waitFor(isSeen, std::chrono::seconds(10)));

    // This place lies inside both the board, 100 to 149, and the window.
    runOnHost("xdotool mousemove 120 120 click 1");
    CHECK(Installation::waitFor(
        [&] { return outputOf("cat " + events).find("ButtonPress event") != std::string::npos; },
        std::chrono::seconds(10)));
    // The click must not have hidden the board either.
    CHECK(isSeen());

    CHECK(board.clear());
    CHECK(Installation::waitFor([&] { return !isSeen(); }, std::chrono::seconds(10)));
}

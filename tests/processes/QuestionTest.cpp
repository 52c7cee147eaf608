// What the customer is asked, and who can answer it: real processes, and a technician at the page.

#include <QImage>
#include <catch2/catch.hpp>
#include <chrono>
#include <csignal>
#include <thread>

#include "support/Built.h"
#include "support/TechnicianAtWork.h"
#include "widgets/Appearance.h"

using namespace std::chrono_literals;

namespace {

constexpr char wantsFiles[] =
    R"(say 1 FileBrowserCommandPayload {"command_type":"RequestPermission","command":{}})";

// The window that the customer's keys go to.
struct Place {
    int x = 0, y = 0, width = 0, height = 0;
};
Place activeWindow() {
    Place place;
    const auto text = outputOf("xdotool getactivewindow getwindowgeometry --shell 2> /dev/null");
    std::sscanf(text.c_str(), "WINDOW=%*d\nX=%d\nY=%d\nWIDTH=%d\nHEIGHT=%d", &place.x, &place.y, &place.width,
                &place.height);
    // It counts the frame twice.
    place.x -= 1;
    place.y -= 22;
    return place;
}
bool isQuestionOpen() {
    return Installation::waitFor([] {
        const int width = activeWindow().width;
        return width > 0 && width != appearance::chatWidth;
    });
}

} // namespace

TEST_CASE("Only the customer answers a question, whatever crashes or hangs while it is open") {
    const ScreenSession session("1280x800", {}, ScreenSession::Client::Whole);
    const TechnicianAtWork technician(session.backend);
    const auto& [backend, client] = std::tie(session.backend, session.client);
    const auto pointsAt = [&](int x, int y) {
        technician.screen.act("mousemove " + technician.at(x, y));
        return isPointerAt(x, y, 1s);
    };
    // The page looks at once.
    const auto isGranted = [&] { return backend.output().find("FolderContent") != std::string::npos; };
    CHECK(Installation::waitFor([&] { return pointsAt(200, 200); }));
    backend.tell(wantsFiles);
    REQUIRE(isQuestionOpen());
    const auto question = activeWindow();
    const auto windows = static_cast<pid_t>(client.waitForProcess("VeyradeskUi.exe"));
    const auto service = client.waitForProcess("VeyradeskService.exe");
    kill(windows, SIGSTOP);
    kill(static_cast<pid_t>(service), SIGSEGV);
    client.waitForProcess("VeyradeskService.exe", service);
    REQUIRE(
        Installation::waitFor([&] { return backend.tell("customers").find("away") == std::string::npos; }));
    backend.tell(wantsFiles);
    // As soon as the page has a way to the new process.
    CHECK_FALSE(Installation::waitFor([&] { return pointsAt(300, 300); }, 15s));
    // Over both buttons, from the first one on.
    for (int x = question.x + 20; x < question.x + question.width; x += 20) {
        technician.screen.act("mousemove " + technician.at(x, question.y + question.height - 26) +
                              " click 1 sleep 0.05");
    }
    kill(windows, SIGCONT);
    REQUIRE(isQuestionOpen());
    // It answers itself after ten seconds.
    std::this_thread::sleep_for(2s);
    CHECK_FALSE(isGranted());
    CHECK_FALSE(pointsAt(300, 300));
    runOnHost("xdotool key Tab Return");
    CHECK(Installation::waitFor(isGranted));
    CHECK(Installation::waitFor([&] { return pointsAt(300, 300); }));
}

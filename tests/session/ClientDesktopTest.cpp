#include "session/ClientDesktop.h"

#include <catch2/catch.hpp>

#include <fstream>

#include "platform/state/Settings.h"
#include "session/TestSession.h"

using namespace testsession;

TEST_CASE("A technician can take the wallpaper off while another one has the same computer") {
    TestSession test;
    const auto other = std::move(test.session);
    const ClientDesktop otherDesktop(*other);
    test.startProcess();
    const ClientDesktop desktop(*test.session);

    const auto picture = (test.machine.folder() / "beach.png").string();
    std::ofstream{picture};
    REQUIRE(platform::setSetting("wallpaper", picture));
    const auto show = [](SessionController& session, bool isShown) {
        session.notify(&ISessionControllerClient::onSessionControllerToggleWallpaper, isShown);
        return platform::setting("wallpaper");
    };
    CHECK(show(*test.session, false).empty());
    CHECK(show(*test.session, true) == picture);

    // Also after the other one has done so, and after both.
    CHECK(show(*other, false).empty());
    CHECK(show(*other, true) == picture);
    CHECK(show(*test.session, false).empty());
    CHECK(show(*other, false).empty());
    CHECK(show(*test.session, true) == picture);
    CHECK(show(*other, false).empty());
    CHECK(show(*other, true) == picture);
}

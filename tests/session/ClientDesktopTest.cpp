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
    const auto show = [&](bool isShown) {
        test.session->notify(&ISessionControllerClient::onSessionControllerToggleWallpaper, isShown);
        return platform::setting("wallpaper");
    };
    CHECK(show(false).empty());
    CHECK(show(true) == picture);
}

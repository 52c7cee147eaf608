// A technician who sees the customer's screen although the first road to its pictures can't be used.

#include <catch2/catch.hpp>

#include "support/Painting.h"
#include "support/ScreenSession.h"

namespace {

constexpr auto service = "VeyradeskService.exe";

} // namespace

TEST_CASE("The screen server shows the customer's screen when it is told to") {
    const ScreenSession session("800x600", R"("UseDesktopDuplication":"0")");
    const Painting painting(800, 600);
    const ScreenPage page(session.backend);
    painting.isSeenOn(page);
    CHECK(session.client.waitForLog(service, "Use ScreenServer"));
}

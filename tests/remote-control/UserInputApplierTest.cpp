/*
 * Feeds the technician's messages to the input applier and compares what it plays, as text, with
 * what is expected. A fake input server and the delegate's callbacks write into one log, so their
 * order can be checked too. Time passes only when a test advances the manual queue, which makes
 * the rules about waiting exact and quick to test.
 */
#include "remote-control/UserInputApplier.h"

#include <catch2/catch.hpp>
#include <cmath>
#include <limits>

#include "FakeInputServer.h"
#include "support/LogLines.h"
#include "support/ManualTaskQueue.h"

using namespace rc;
using datachannel::InboundPayload;

namespace {

// A ready applier with one screen that is shown; without a screen or while nothing is shown, input
// is refused. The helpers below each send one message and return what it caused.
struct Test : IUserInputApplierDelegate {
    Test() {
        applier.setDelegate(this);
        REQUIRE(applier.init(1, 0));
        applier.setScreenRects({{0, {100, 200, 900, 800}}});
        applier.setShown(true);
    }
    void requestCtrlAltDel() override { server.log += "Ctrl+Alt+Del "; }
    void customerControllingAction(bool inProgress) override {
        server.log += inProgress ? "customer " : "free ";
    }

    void sendPing() override { server.log += "ping "; }

    template <typename Create>
    std::string say(InboundPayload type, const Create& create) {
        flatbuffers::FlatBufferBuilder builder;
        // The inner table is built first, as an argument, because FlatBuffers does not allow a
        // table to be started inside another.
        builder.Finish(datachannel::CreateToCustomer(builder, type, create(builder).Union()));
        applier.onDataChannelMessage(
            *flatbuffers::GetRoot<datachannel::ToCustomer>(builder.GetBufferPointer()));
        // Taking the text also empties the log, so the next message starts with a clean one.
        return std::exchange(server.log, {});
    }
    std::string mouse(int action, float x, float y, int wheel = 0) {
        return say(InboundPayload::MouseEvent, [&](auto& builder) {
            const auto place = datachannel::CreatePosition(builder, x, y);
            return datachannel::CreateMouseEvent(builder, static_cast<std::int8_t>(action), place, wheel);
        });
    }
    std::string character(const std::string& text) {
        return say(InboundPayload::CharacterEvent, [&](auto& builder) {
            return datachannel::CreateCharacterEventDirect(builder, text.c_str());
        });
    }
    std::string key(int number, bool isReleased = false) {
        return say(InboundPayload::TransportKeyEvent, [&](auto& builder) {
            return datachannel::CreateTransportKeyEvent(builder, isReleased,
                                                        static_cast<std::int16_t>(number));
        });
    }

    // The applier owns both objects through the pointers it gets; the references serve the tests
    // as long as it lives. They must be declared before it, since members are initialised in that
    // order.
    ManualTaskQueue& queue = *new ManualTaskQueue;
    FakeInputServer& server = *new FakeInputServer;
    UserInputApplier applier{std::unique_ptr<common::ITaskQueue>(&queue),
                             std::unique_ptr<IQDMTerminalInputServer>(&server)};
};

} // namespace

TEST_CASE("What the technician does happens at the place that was meant") {
    Test test;
    constexpr float none = std::numeric_limits<float>::quiet_NaN(), huge = 3e38F;
    struct Case {
        int action;
        float x, y;
        const char* played;
    };
    // Places run from -1 to 1 across the screen: 0 on a width of 800 that begins at 100 gives 100
    // + 0.5 * 800 = 500. Values that are not numbers or lie outside are refused, and so are
    // unknown actions.
    const Case cases[] = {
        {0, -1, -1, "m0,0,100,200 "},
        {0, 0, 0, "m0,0,500,500 "},
        // 1 is the last pixel of the screen.
        {0, 1, 1, "m0,0,899,799 "},
        {1, 0, 0, "m1,1,500,500 "},
        {2, 0, 0, "m2,1,500,500 "},
        {4, 0, 0, "m1,2,500,500 "},
        {8, 0, 0, "m2,4,500,500 "},
        {3, 0, 0, ""},
        {11, 0, 0, ""},
        {-1, 0, 0, ""},
        {0, none, 0, ""},
        {0, huge, 0, ""},
        {1, 1.01F, 0, ""},
        // A button can be released outside of the screen.
        {2, -huge, none, "m2,1,500,500 "},
    };
    // One applier plays the cases in turn. The last one, a release without a usable place, happens
    // at 500,500, where the last accepted case was.
    for (const auto& [action, x, y, played] : cases) {
        INFO(action << " at " << x << ", " << y);
        CHECK(test.mouse(action, x, y) == played);
    }
    // Only the direction of the wheel counts, and it is turned round: 120 becomes -60, and -3
    // becomes 60.
    CHECK(test.mouse(10, 0, 0, 120) == "m4,0,0,-60 ");
    CHECK(test.mouse(10, 0, 0, -3) == "m4,0,0,60 ");
    CHECK(test.mouse(10, 0, 0, 0) == "");

    // A place between two monitors is refused.
    test.applier.setScreenRects({{0, {0, 0, 100, 100}}, {1, {100, 0, 200, 200}}});
    // The place is taken in the box around both monitors, 200 x 200. Here it is (50, 150), below
    // the first and left of the second; the next one is (150, 150), inside the second.
    CHECK(test.mouse(0, -0.5F, 0.5F) == "");
    CHECK(test.mouse(0, 0.5F, 0.5F) == "m0,0,150,150 ");
    test.applier.setScreenRects({});
    CHECK(test.mouse(0, 0, 0) == "");
}

TEST_CASE("A text is typed whole characters at a time, and reaches no log") {
    const LogLines log;
    Test test;
    CHECK(test.character("é") == "k5,0,233,0 k4,0,233,0 ");
    // One message types its first character and no more, even if a million follow. An emoji is
    // played as one code point, and an incomplete UTF-8 sequence as nothing.
    CHECK(test.character("😀 and more") == "k5,0,128512,0 k4,0,128512,0 ");
    CHECK(test.character(std::string(1'000'000, 'x')) == "k5,0,120,0 k4,0,120,0 ");
    CHECK(test.character("\xC3") == "");
    CHECK(test.character("") == "");
    CHECK(test.key(65) == "k5,65,0,0 ");
    CHECK(test.key(65, true) == "k4,65,0,0 ");
    test.server.result = QDMFailure;
    for (int i = 0; i < 1000; ++i) {
        test.character("\u2603");
        test.key(31337);
    }
    // 9731 is the decimal form of U+2603, the character typed above. A thousand failures leave a
    // single line, which names neither character nor key.
    CHECK(log.find("9731").empty());
    CHECK(log.find("31337").empty());
    CHECK(log.find("failed").size() == 1);
}

TEST_CASE("The technician's hands rest while the customer shows nothing") {
    Test test;
    // Tries a key and empties the log, so a following check sees only what comes after it.
    const auto isResting = [&] { return test.key(65).empty(); };
    test.applier.setShown(false);
    // Hiding the screen lets go of what is held at once, without waiting for another message.
    CHECK(std::exchange(test.server.log, {}) == "release ");
    CHECK(isResting());
    CHECK_FALSE(test.applier.forcePaste());
    // There is no picture of the logon screen, but this works.
    CHECK(test.applier.ApplyCtrlAltDel());
    test.applier.setShown(true);
    CHECK_FALSE(isResting());
    test.applier.setShown(false);
    CHECK(std::exchange(test.server.log, {}) == "release ");
    test.applier.setShown(true);
    CHECK_FALSE(isResting());

    test.server.log.clear();
    CHECK(test.applier.forcePaste());
    CHECK(test.applier.ApplyCtrlAltDel());
    // The key pressed first is released last, so the second is pressed and released while the
    // first is held.
    CHECK(std::exchange(test.server.log, {}) == "k5,98,0,0 k5,85,0,0 k4,85,0,0 k4,98,0,0 Ctrl+Alt+Del ");
    test.applier.deinit();
    CHECK(std::exchange(test.server.log, {}) == "stop ");
    CHECK(isResting());
}

TEST_CASE("It is told once that the customer has taken over, and once that this is over") {
    Test test;
    test.server.result = QDMLocallyOverridden;
    CHECK(test.key(65) == "customer ");
    // The second refused input, at 900, is not reported again. At 1800 the customer still counts
    // as active, and by 2900 the end has been told. A later refusal starts it all anew.
    test.queue.advance(900);
    CHECK(test.mouse(0, 0, 0) == "");
    test.queue.advance(900);
    CHECK(test.server.log == "");
    test.queue.advance(1100);
    CHECK(std::exchange(test.server.log, {}) == "free ");
    CHECK(test.key(65) == "customer ");
}

TEST_CASE("What is held is let go when the technician's line is dead, and not while it is only still") {
    Test test;
    test.server.isHolding = true;
    test.key(80);
    // For a minute no input comes, but the line shows traffic every second, so the key stays held.
    for (int second = 0; second < 60; ++second) {
        test.applier.noteTraffic();
        test.queue.advance(1000);
    }
    CHECK(std::exchange(test.server.log, {}).find("release") == std::string::npos);
    // Without traffic, two pings try to get an answer before the key is let go.
    test.queue.advance(3000);
    CHECK(std::exchange(test.server.log, {}) == "ping ping release ");
    // The checks have ended.
    CHECK(test.queue.nextDelay() == -1);
    test.server.isHolding = true;
    test.key(80);
    // Once nothing is held, the next check ends the series by itself.
    test.server.isHolding = false;
    test.queue.advance(1000);
    CHECK(test.queue.nextDelay() == -1);
}

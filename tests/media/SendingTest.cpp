// When a picture of the screen is sent again, without a screen, a browser or a line.
#include <catch2/catch.hpp>

#include <cstdint>
#include <utility>

#include "platform/media/program/Sending.h"

using namespace std::chrono_literals;

namespace {

// A screen whose time goes by as fast as the test likes.
class PlayedScreen {
public:
    // The encoder makes so many bytes of what is new.
    void show(std::size_t bytes) {
        _left = bytes;
        _sending.begin();
        send();
    }
    // How often the picture that stands still is sent meanwhile.
    int wait(std::chrono::milliseconds time) {
        const auto end = _now + time;
        const int before = _sent;
        for (auto next = _sending.nextLook(); next && *next <= end; next = _sending.nextLook()) {
            _now = std::max(_now, *next);
            if (_sending.isNeededAgain()) send();
        }
        _now = end;
        return _sent - before;
    }
    void setLineAway(bool isAway) { _isLineAway = isAway; }
    // Of the next picture not everything arrives.
    void lose() { _hasLost = true; }
    // Leaves out the next pictures.
    void setEncoderBusy(bool isBusy) { _isEncoderBusy = isBusy; }
    // The browser asks for a whole picture before the next one.
    void request() { _isRequested = true; }

    int refreshes = 0;
    int wholePictures = 0;

private:
    void send() {
        ++_sent;
        wholePictures += _sending.isWhole(std::exchange(_isRequested, false), true);
        if (_isEncoderBusy) return _sending.onEncoded(_sending.number(), 0);
        // Each time it gets a little sharper.
        _sending.onEncoded(_sending.number(), std::max<std::size_t>(std::exchange(_left, _left / 10), 15));
        _sending.onPacketSent(++_packet);
        if (!_isLineAway) _sending.onPacketsArrived(_packet, _packet, std::exchange(_hasLost, false));
    }

    Sending::Clock::time_point _now{1h};
    Sending _sending{5, [this] { ++refreshes; }, [this] { return _now; }};
    std::size_t _left = 0;
    std::int64_t _packet = 0;
    int _sent = 0;
    bool _isLineAway = false;
    bool _hasLost = false;
    bool _isEncoderBusy = false;
    bool _isRequested = false;
};

} // namespace

TEST_CASE("A picture is sent again until it is sharp, and what is small and new does not begin that anew") {
    PlayedScreen screen;
    screen.show(300'000);
    const int repeats = screen.wait(5s);
    CHECK(repeats >= 3);
    CHECK(repeats <= 5);
    for (int i = 0; i < 10; ++i) {
        screen.show(120);
        CHECK(screen.wait(500ms) == 0);
    }
    // Before the page is sharp.
    screen.show(300'000);
    screen.show(120);
    CHECK(screen.wait(5s) > 0);
}

TEST_CASE("What the encoder has left out comes with the next picture") {
    PlayedScreen screen;
    screen.show(100);
    screen.wait(5s);
    screen.setEncoderBusy(true);
    screen.show(100);
    screen.wait(500ms);
    screen.setEncoderBusy(false);
    CHECK(screen.wait(300ms) == 1);
}

TEST_CASE("A picture without an answer is sent again for half a minute, and whole when the line is back") {
    PlayedScreen screen;
    screen.show(100);
    screen.wait(5s);
    screen.setLineAway(true);
    screen.show(100);
    CHECK(screen.wait(10s) > 10);
    CHECK(screen.refreshes == 0);
    const int before = screen.wholePictures;
    screen.setLineAway(false);
    screen.wait(1s);
    CHECK(screen.refreshes == 1);
    screen.show(100);
    CHECK(screen.wholePictures == before + 1);

    screen.setLineAway(true);
    screen.show(100);
    screen.wait(60s);
    CHECK(screen.wait(60s) == 0);
}

TEST_CASE(
    "Pictures come for as long as a browser may ask for a whole one, and a thin line's has to ask twice") {
    for (const bool isLoss : {true, false}) {
        INFO((isLoss ? "after a loss" : "after a rest"));
        PlayedScreen screen;
        screen.show(100);
        screen.wait(10s);
        if (isLoss) {
            screen.lose();
        } else {
            screen.request();
        }
        screen.show(100);
        CHECK(screen.wholePictures == 0);
        // It can ask only while they come.
        CHECK(screen.wait(3s) > 10);
        screen.request();
        screen.wait(500ms);
        CHECK(screen.wholePictures == 1);
        screen.wait(10s);
        CHECK(screen.wait(10s) == 0);
    }
}

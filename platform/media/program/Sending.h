#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>

#include "platform/media/program/LineWatch.h"

// Decides when the picture of the screen is sent, when it is sent again although nothing has changed, and
// when it is sent whole, so that it can be seen without those before it. Its times stand side by side in the
// .cpp. On any thread.
class Sending {
public:
    using Clock = std::chrono::steady_clock;

    // `refresh` is called when the picture is wanted at once.
    Sending(int repeatsPerSecond, std::function<void()> refresh,
            std::function<Clock::time_point()> now = Clock::now);

    // A picture goes out that is new, or new to somebody.
    void begin();
    // When to ask for the next time whether it has to go out again; nothing when it does not.
    std::optional<Clock::time_point> nextLook() const;
    bool isNeededAgain();
    // Of what goes out now.
    std::uint16_t number() const;

    // Whether the encoder makes the next picture whole. A dear one is worth waiting for a second request.
    bool isWhole(bool isRequested, bool isDear);
    // What has come of a picture; of none when the encoder has left it out.
    void onEncoded(std::uint16_t number, std::size_t bytes);
    // The encoder has kept something back for the next time.
    void onPart();

    void onPacketSent(std::int64_t packet);
    // Of those that a report is about, the first and the last that the browser has, and whether it lacks
    // others. Tells whether the line was away before.
    bool onPacketsArrived(std::int64_t first, std::int64_t last, bool hasLost);
    // Whoever was at its end is gone.
    void forgetLine();

private:
    using Lock = std::lock_guard<std::mutex>;

    const std::chrono::milliseconds _repeatInterval;
    const std::function<void()> _refresh;
    const std::function<Clock::time_point()> _now;

    mutable std::mutex _mutex;
    LineWatch _line;
    // Of the picture that stands still.
    int _looks = 0;
    Clock::time_point _lastLook;
    std::uint16_t _number = 0;
    bool _isEncoded = false;
    // What the browser has can't get any better.
    bool _isSharp = false;
    bool _isPart = false;

    bool _isWholeNeeded = false;
    Clock::time_point _lastEncoding;
    // Until then the browser may ask again.
    Clock::time_point _doubtEnd;
};

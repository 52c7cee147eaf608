#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>

#include "platform/media/program/LineWatch.h"

// Decides when the picture of the screen is sent, when it is repeated without a change, and when it is sent
// whole, so that it needs no earlier picture. All its times are in the .cpp file. Can be used on any thread.
class Sending {
public:
    using Clock = std::chrono::steady_clock;

    // `refresh` is called when a picture is needed at once.
    Sending(int repeatsPerSecond, std::function<void()> refresh,
            std::function<Clock::time_point()> now = Clock::now);

    // A new picture is sent, or one that the browser has not received yet.
    void begin();
    // When to check again whether the picture must be repeated. Nothing when it needs no repetition.
    std::optional<Clock::time_point> nextLook() const;
    bool isNeededAgain();
    // The number of the picture that is sent now.
    std::uint16_t number() const;

    // Whether the encoder must make a whole picture. When whole pictures are expensive, the first request is
    // ignored.
    bool isWhole(bool isRequested, bool isExpensive);
    // The encoder has finished a picture. It has 0 bytes when it was left out.
    void onEncoded(std::uint16_t number, std::size_t bytes);
    // The encoder has sent only a part of the changes.
    void onPart();

    void onPacketSent(std::int64_t packet);
    // `first` and `last` are the packets that a report confirms. `hasLost` means that others are missing.
    // Returns whether the line was down before.
    bool onPacketsArrived(std::int64_t first, std::int64_t last, bool hasLost);
    // The browser has disconnected.
    void forgetLine();

private:
    using Lock = std::lock_guard<std::mutex>;

    const std::chrono::milliseconds _repeatInterval;
    const std::function<void()> _refresh;
    const std::function<Clock::time_point()> _now;

    mutable std::mutex _mutex;
    LineWatch _line;
    // For the present unchanged picture.
    int _looks = 0;
    Clock::time_point _lastLook;
    std::uint16_t _number = 0;
    bool _isEncoded = false;
    // Further repetitions would not make the picture sharper.
    bool _isSharp = false;
    bool _isPart = false;

    bool _isWholeNeeded = false;
    Clock::time_point _lastEncoding;
    // Until this time, the browser may ask again.
    Clock::time_point _doubtEnd;
};

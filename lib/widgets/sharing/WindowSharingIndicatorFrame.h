#pragma once

#include <cstdint>
#include <map>
#include <memory>

#include <QRect>

// Four thin windows around a shared screen, above everything else. Clicks go through them.
class IndicatorFrame;

// The yellow frames that tell the customer which screens are shared.
class WindowSharingIndicatorFrame {
public:
    WindowSharingIndicatorFrame();
    ~WindowSharingIndicatorFrame();
    WindowSharingIndicatorFrame(const WindowSharingIndicatorFrame&) = delete;
    WindowSharingIndicatorFrame& operator=(const WindowSharingIndicatorFrame&) = delete;

    // A frame around each of these, by the ids of their displays, and around nothing else.
    void updateScreenRects(const std::map<std::uint32_t, QRect>& screens);

private:
    std::map<std::uint32_t, std::unique_ptr<IndicatorFrame>> _frames;
};

#pragma once

#include <cstdint>
#include <map>
#include <memory>

#include <QRect>

class IndicatorFrame;

// The yellow frames that tell the customer which screens are shared. Clicks go through them.
class WindowSharingIndicatorFrame {
public:
    WindowSharingIndicatorFrame();
    ~WindowSharingIndicatorFrame();
    WindowSharingIndicatorFrame(const WindowSharingIndicatorFrame&) = delete;
    WindowSharingIndicatorFrame& operator=(const WindowSharingIndicatorFrame&) = delete;

    // Shows a frame around each of these screens, and around no other. The keys are the monitors' ids.
    void updateScreenRects(const std::map<std::uint32_t, QRect>& screens);

private:
    std::map<std::uint32_t, std::unique_ptr<IndicatorFrame>> _frames;
};

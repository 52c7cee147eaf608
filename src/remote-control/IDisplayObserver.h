#pragma once

namespace rc {

// Learns that the capturer must be replaced. Called on any thread.
class IDisplayObserver {
public:
    virtual ~IDisplayObserver() = default;

    // The monitors have changed, or another desktop is visible.
    virtual void onDisplayChanged() = 0;
    // This way to capture has stopped working.
    virtual void reinitScreenCapture() = 0;
};

} // namespace rc

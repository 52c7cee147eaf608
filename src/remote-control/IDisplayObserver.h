#pragma once

namespace rc {

// Hears that there is another picture to be taken than so far. Called on any thread.
class IDisplayObserver {
public:
    virtual ~IDisplayObserver() = default;

    // The monitors, their places or their sizes are others, or another desktop has the screen.
    virtual void onDisplayChanged() = 0;
    // This way to take pictures has stopped working.
    virtual void reinitScreenCapture() = 0;
};

} // namespace rc

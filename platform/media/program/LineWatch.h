#pragma once

#include <functional>
#include <memory>

#include "api/transport/network_control.h"

// Knows from the browser's reports when the line to it is away. They are about packets, so that nothing is
// known while none is sent.
class LineWatch {
public:
    // `onReturn` is called when something arrives after a while in which nothing has. It hears whether
    // anything was lost, since the way may just be long.
    explicit LineWatch(std::function<void(bool hasLost)> onReturn);

    // For the library, whose own control of the bandwidth does its work as ever.
    std::unique_ptr<webrtc::NetworkControllerFactoryInterface> makeControllers() const;

    // Whether what was sent last has not arrived by now.
    bool isAway() const;
    // The browser is gone.
    void forget();

private:
    struct State;
    class Controller;
    class Controllers;

    const std::shared_ptr<State> _state;
};

#pragma once

#include <algorithm>
#include <array>
#include <optional>

#include "windows.h"

// One mouse event: MOUSEEVENTF flags, and a place on the desktop or the turn of the wheel.
struct QDMMouseInput {
    DWORD flags = 0;
    int x = 0;
    int y = 0;

    bool isMove() const { return flags & MOUSEEVENTF_MOVE; }
    bool isRelease() const {
        return flags & (MOUSEEVENTF_LEFTUP | MOUSEEVENTF_RIGHTUP | MOUSEEVENTF_MIDDLEUP);
    }
};

// Injects mouse events, and remembers which buttons it holds.
class QDMMouseInjector {
public:
    void inject(const QDMMouseInput& input);
    void releaseButtons();
    bool isHolding() const {
        return std::any_of(_held.begin(), _held.end(), [](const auto& button) { return button.has_value(); });
    }

private:
    void move(DWORD flags, int x, int y) const;
    void setButton(std::size_t button, bool isDown);

    // For the technician's left, right and middle button: the customer's button that is held for it.
    std::array<std::optional<std::size_t>, 3> _held;
};

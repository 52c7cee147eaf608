#pragma once

#include <functional>

#include "common/events/Delegate.h"
#include "remote-control/IDisplayObserver.h"
#include "windows.h"

namespace rc {

// A window that is never shown: the system tells it that the monitors have changed, or asks it to close. The
// delegate hears of the one, `close` of the other.
class UIController final : public common::Delegate<IDisplayObserver> {
public:
    explicit UIController(std::function<void()> close) : _close(std::move(close)) {}
    ~UIController() override;

    bool init();

private:
    static LRESULT handle(HWND window, UINT message, WPARAM wParam, LPARAM lParam);

    const std::function<void()> _close;
    HWND _window = nullptr;
};

} // namespace rc

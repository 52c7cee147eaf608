#pragma once

#include <functional>

#include "common/events/Delegate.h"
#include "remote-control/IDisplayObserver.h"
#include "windows.h"

namespace rc {

// An invisible window for messages of Windows. It tells the delegate when the monitors change, and calls
// `close` when it is asked to close.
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

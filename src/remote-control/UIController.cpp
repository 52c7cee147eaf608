#include "remote-control/UIController.h"

#include "wingdi.h"

namespace rc {
namespace {

constexpr auto className = L"VeyradeskFrameWindow";

} // namespace

UIController::~UIController() {
    if (_window) DestroyWindow(_window);
    UnregisterClassW(className, nullptr);
}

bool UIController::init() {
    WNDCLASSW windowClass{};
    windowClass.lpfnWndProc = handle;
    windowClass.lpszClassName = className;
    if (!RegisterClassW(&windowClass) && GetLastError() != ERROR_CLASS_ALREADY_EXISTS) return false;
    _window = CreateWindowExW(0, className, className, WS_CAPTION | WS_SYSMENU, 0, 0, 100, 100, nullptr,
                              nullptr, nullptr, nullptr);
    if (!_window) return false;
    SetWindowLongPtrW(_window, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(this));
    return true;
}

LRESULT UIController::handle(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    auto* const self = reinterpret_cast<UIController*>(GetWindowLongPtrW(window, GWLP_USERDATA));
    if (self && message == WM_DISPLAYCHANGE && self->hasDelegate()) self->delegate()->onDisplayChanged();
    if (self && message == WM_CLOSE) {
        // The call may destroy this object, so clear the window first.
        self->_window = nullptr;
        self->_close();
    }
    return DefWindowProcW(window, message, wParam, lParam);
}

} // namespace rc

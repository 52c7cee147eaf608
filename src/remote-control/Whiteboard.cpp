#include "remote-control/Whiteboard.h"

#include "windows.h"

namespace rc {
namespace {

constexpr auto className = L"WhiteboardWindowClass";
// The background colour of the board, which is transparent.
constexpr COLORREF white = 0xFFFFFF;

} // namespace

Whiteboard::~Whiteboard() {
    if (_window && !DestroyWindow(_window)) {
        _logger.error("Failed to remove whiteboard window, error: %u", GetLastError());
    }
    if (!UnregisterClassW(className, nullptr)) {
        _logger.warning("Failed to unregister whiteboard class, error: %u", GetLastError());
    }
}

bool Whiteboard::init() {
    WNDCLASSW windowClass{};
    windowClass.lpfnWndProc = DefWindowProcW;
    windowClass.hbrBackground = CreateSolidBrush(white);
    windowClass.lpszClassName = className;
    if (!RegisterClassW(&windowClass)) {
        const auto error = GetLastError();
        if (error != ERROR_CLASS_ALREADY_EXISTS) {
            _logger.error("Register class failed, error: %u", error);
            return false;
        }
        _logger.warning("Register whiteboard class failed, already registered.");
    }
    _window = CreateWindowExW(WS_EX_LAYERED | WS_EX_TOOLWINDOW | WS_EX_TRANSPARENT | WS_EX_TOPMOST, className,
                              className, WS_POPUP, 0, 0, 0, 0, nullptr, nullptr, nullptr, nullptr);
    if (!_window) {
        _logger.error("Create window failed, error: %u", GetLastError());
        return false;
    }
    if (!SetLayeredWindowAttributes(_window, white, 255, LWA_COLORKEY)) {
        _logger.error("Failed to set transparency. Error: %u", GetLastError());
    }
    return clear();
}

bool Whiteboard::isValid() const {
    return _window && IsWindow(_window);
}

bool Whiteboard::clear() {
    if (!isValid()) return false;
    const bool isRedrawn = RedrawWindow(_window, nullptr, nullptr, RDW_UPDATENOW | RDW_INVALIDATE);
    if (!isRedrawn) _logger.error("Failed to invalidate whiteboard. Error: %u", GetLastError());
    const bool isResized = setBoardSize(0, 0, 0, 0);
    ShowWindow(_window, SW_HIDE);
    return isRedrawn && isResized;
}

bool Whiteboard::setBoardSize(int x, int y, int width, int height) {
    if (!isValid()) return false;
    _place = {x, y, x + width, y + height};
    // Keep the order of the windows: the customer's own windows must stay above the board. Otherwise a
    // technician could paint over the buttons that pause and end the session.
    constexpr UINT flags = SWP_ASYNCWINDOWPOS | SWP_NOACTIVATE | SWP_NOZORDER;
    if (SetWindowPos(_window, nullptr, x, y, width, height, flags)) return true;
    _logger.error("Failed to update board size. Error: %u", GetLastError());
    return false;
}

bool Whiteboard::show() {
    if (!isValid()) return false;
    ShowWindow(_window, SW_SHOWNOACTIVATE);
    return true;
}

bool Whiteboard::drawRectangle(int x, int y, int width, int height, int red, int green, int blue) {
    if (!isValid()) {
        _logger.error("Failed to draw a rectangle, window invalid");
        return false;
    }
    const RECT area{x, y, x + width, y + height};
    const auto colour = static_cast<COLORREF>((red & 0xFF) | (green & 0xFF) << 8 | (blue & 0xFF) << 16);
    const HDC context = GetDC(_window);
    const HBRUSH brush = CreateSolidBrush(colour);
    FillRect(context, &area, brush);
    DeleteObject(brush);
    ReleaseDC(_window, context);
    return true;
}

} // namespace rc

#include "screen/grabber/WindowGrabber.h"

#include <algorithm>
#include <map>

#include "screen/capture/DibSection.h"
#include "screen/capture/ScreenUpdate.h"
#include "screen/grabber/ScreenFilter.h"
#include "screen/runtime/Results.h"

namespace {

// Stops changes on the screen while it lives.
class StillScreen {
public:
    StillScreen() : isStill(LockWindowUpdate(GetDesktopWindow())) {}
    ~StillScreen() {
        if (isStill) LockWindowUpdate(nullptr);
    }
    StillScreen(const StillScreen&) = delete;
    StillScreen& operator=(const StillScreen&) = delete;

    const bool isStill;
};

// The picture of a single window.
class WindowContext {
public:
    explicit WindowContext(const CQDMWindow& window)
        : handle(GetWindowDC(window.GetHandle())), _window(window.GetHandle()) {}
    ~WindowContext() {
        if (handle) ReleaseDC(_window, handle);
    }
    WindowContext(const WindowContext&) = delete;
    WindowContext& operator=(const WindowContext&) = delete;

    const HDC handle;

private:
    const HWND _window;
};

} // namespace

CQDMWindowGrabber::CQDMWindowGrabber(CQDMCaptureScope& scope)
    : TQDMLogFacilityW("ScreenCompositor"), _scope(scope), _context(CreateCompatibleDC(nullptr)) {
    const auto& area = scope.GetArea();
    prepareCanvas(std::max(area.Width(), 1), std::max(area.Height(), 1));
}

CQDMWindowGrabber::~CQDMWindowGrabber() {
    DeleteDC(_context);
    if (_canvas) DeleteObject(_canvas);
}

bool CQDMWindowGrabber::prepareCanvas(LONG width, LONG height) {
    if (_canvas && width == _width && height == _height) return true;
    const HANDLE canvas = CreateCompatibleBitmap(_context, width, height);
    if (!canvas) {
        Log(QDMLogLevel::Error, "Cannot retrieve desktop DC");
        return false;
    }
    SelectObject(_context, canvas);
    if (_canvas) DeleteObject(_canvas);
    _canvas = canvas;
    _width = width;
    _height = height;
    return true;
}

QDMGrabResult CQDMWindowGrabber::GrabToDibSection(CQDMDIBSection& image, const CQDMRect& rect) {
    const auto& area = _scope.GetArea();
    if (!prepareCanvas(area.Width(), area.Height())) return QDMGrabResult::Failed;

    // Only windows that have a context now are drawn. A window that opens later was not checked by the
    // filter, so it waits for the next picture. So does one that closes and opens again.
    std::map<CQDMWindow, WindowContext> contexts;
    Selection windows;
    for (const auto& window : QDMGetDesktopWindows()) {
        contexts.try_emplace(window, window);
        windows.shown.insert(window);
    }
    if (!SelectWindows(windows)) return QDMGrabResult::Failed;
    {
        const StillScreen screen;
        if (!screen.isStill) return QDMGrabResult::Failed;
        BitBlt(_context, rect.left, rect.top, rect.Width(), rect.Height(), nullptr, 0, 0, BLACKNESS);
        if (ShowsDesktop()) {
            const CQDMWindow desktop(GetDesktopWindow());
            draw(desktop, rect, WindowContext(desktop).handle);
        }
        const auto order = QDMGetDesktopWindows();
        for (auto window = order.rbegin(); window != order.rend(); ++window) {
            const bool isCovered = windows.covered.count(*window) > 0;
            if (!isCovered && windows.shown.count(*window) == 0) continue;
            const HDC source = isCovered ? nullptr : contexts.at(*window).handle;
            if ((isCovered || source) && draw(*window, rect, source)) continue;
            Log(QDMLogLevel::Error, "Cannot retrieve window DC for window %p!", window->GetHandle());
            return QDMGrabResult::Failed;
        }
    }
    return image.Blit(_context, rect, {}, SRCCOPY) ? QDMGrabResult::Done : QDMGrabResult::Failed;
}

bool CQDMWindowGrabber::draw(const CQDMWindow& window, const CQDMRect& rect, HDC source) const {
    const HWND handle = window.GetHandle();
    WINDOWINFO about{};
    about.cbSize = sizeof about;
    if (handle != GetDesktopWindow() && !GetWindowInfo(handle, &about)) return false;
    const auto place = _scope.ToScopeRect(about.rcWindow);
    auto visible = rect;
    if (handle != GetDesktopWindow() && !visible.Intersect(place)) return true;
    return BitBlt(_context, visible.left, visible.top, visible.Width(), visible.Height(), source,
                  visible.left - place.left, visible.top - place.top, source ? SRCCOPY : BLACKNESS);
}

bool CQDMWindowGrabber::OnScreenEvent(DWORD updateFlags) {
    if (updateFlags & CQDMScreenUpdate::CompositionChanged) {
        Log(QDMLogLevel::Info, "Desktop Window Manager (DWM) state change was detected.");
        return true;
    }
    // The windows of the scope may move.
    _scope.RefreshArea();
    return false;
}

std::unique_ptr<IQDMScreenFilter> CQDMWindowGrabber::CreateScreenFilter() {
    return CQDMScreenFilterImpl::Create(_scope);
}

std::shared_ptr<CQDMImageBuffer> CQDMWindowGrabber::CreateImageBuffer() {
    const auto& area = _scope.GetArea();
    return CQDMDIBSection::Create(_context, static_cast<std::uint32_t>(area.Width()),
                                  static_cast<std::uint32_t>(area.Height()),
                                  _scope.GetMonitor().bitsPerPixel);
}

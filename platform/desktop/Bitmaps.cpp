// Pictures of the screen in memory. Real, on X11.

#include <algorithm>
#include <cstring>
#include <optional>
#include <stdexcept>

#include "platform/desktop/Pixels.h"
#include "platform/state/Database.h"
#include "platform/system/Errors.h"
#include "platform/system/Object.h"
#include "winerror.h"
#include "wingdi.h"

using namespace platform;

namespace {

constexpr std::uint8_t plainSurface = 0x20;

class Bitmap final : public Object {
public:
    explicit Bitmap(const BITMAPINFOHEADER& about)
        : width(about.biWidth),
          height(std::abs(about.biHeight)),
          bitsPerPixel(about.biBitCount),
          isTopDown(about.biHeight < 0),
          stride((static_cast<std::size_t>(bitsPerPixel) * static_cast<std::size_t>(width) + 31) / 32 * 4),
          pixels(new std::uint8_t[stride * static_cast<std::size_t>(height)]()) {}

    std::uint8_t* at(int x, int y) const {
        const auto row = static_cast<std::size_t>(isTopDown ? y : height - 1 - y);
        return pixels.get() + row * stride + static_cast<std::size_t>(x * bitsPerPixel / 8);
    }

    const int width;
    const int height;
    const int bitsPerPixel;
    const bool isTopDown;
    const std::size_t stride;
    const std::unique_ptr<std::uint8_t[]> pixels;
};

// What one draws on, or copies from.
class Context final : public Object {
public:
    // Of a monitor, or of the whole desktop; none for memory.
    std::optional<RECT> area;
    HANDLE bitmap = nullptr;
};

// A thread's own, since a picture is fetched thirty times a second.
class Camera {
public:
    Camera() {
        const std::uint32_t events = XCB_EVENT_MASK_STRUCTURE_NOTIFY;
        xcb_change_window_attributes(_screen.connection(), _screen.root(), XCB_CW_EVENT_MASK, &events);
    }

    const Screen& screen() const { return _screen; }
    // The X server is asked only when something has happened to them.
    const std::vector<Monitor>& monitors() {
        bool isCurrent = !_monitors.empty();
        while (const XcbReply<xcb_generic_event_t> event{xcb_poll_for_event(_screen.connection())}) {
            isCurrent = false;
        }
        if (!isCurrent) _monitors = _screen.monitors();
        return _monitors;
    }

    // Null when the screen has no such place.
    const std::uint8_t* take(const RECT& area) {
        const auto width = static_cast<std::uint16_t>(area.right - area.left);
        const auto height = static_cast<std::uint16_t>(area.bottom - area.top);
        const std::size_t size = stride(width) * height;
        if (!_pixels || _pixels->size() < size) _pixels.emplace(_screen, size);
        auto* const connection = _screen.connection();
        const XcbReply<xcb_shm_get_image_reply_t> reply(xcb_shm_get_image_reply(
            connection,
            xcb_shm_get_image(connection, _screen.root(), static_cast<std::int16_t>(area.left),
                              static_cast<std::int16_t>(area.top), width, height, ~0U,
                              XCB_IMAGE_FORMAT_Z_PIXMAP, _pixels->segment, 0),
            nullptr));
        return reply ? static_cast<const std::uint8_t*>(_pixels->address()) : nullptr;
    }

    std::size_t stride(std::size_t width) const {
        return (static_cast<std::size_t>(_bitsPerPixel) * width + 31) / 32 * 4;
    }
    int bitsPerPixel() const { return _bitsPerPixel; }
    bool isAlive() const { return _screen.isAlive(); }
    // Whether this is enough for a picture of that size. The server's side of a smaller one goes with the
    // connection.
    bool hasRoomFor(const RECT& area) const {
        const auto width = static_cast<std::size_t>(area.right - area.left);
        return !_pixels ||
               _pixels->size() >= stride(width) * static_cast<std::size_t>(area.bottom - area.top);
    }

private:
    const Screen _screen;
    const int _bitsPerPixel = _screen.bitsPerPixel();
    std::vector<Monitor> _monitors;
    std::optional<Pixels> _pixels;
};

// Throws std::runtime_error when there is no screen.
Camera& cameraFor(const RECT& area = {}) {
    thread_local std::unique_ptr<Camera> camera;
    if (!camera || !camera->isAlive() || !camera->hasRoomFor(area)) {
        camera = nullptr;
        camera = std::make_unique<Camera>();
    }
    return *camera;
}

// The X server has six bits of green, a bitmap five.
void copyWith15Bits(std::uint8_t* target, const std::uint8_t* source, std::size_t size) {
    for (std::size_t i = 0; i < size; i += 2) {
        std::uint16_t pixel;
        std::memcpy(&pixel, source + i, 2);
        pixel = static_cast<std::uint16_t>((pixel >> 1 & 0x7FE0) | (pixel & 0x1F));
        std::memcpy(target + i, &pixel, 2);
    }
}

// Empty when there is none of that name.
std::optional<Monitor> findMonitor(const std::vector<Monitor>& monitors, LPCWSTR name) {
    for (const auto& monitor : monitors) {
        if (name ? monitor.name == name : monitor.isPrimary) return monitor;
    }
    return {};
}

template <std::size_t size>
void copyText(const std::wstring& text, WCHAR (&target)[size]) {
    target[text.copy(target, size - 1)] = L'\0';
}

} // namespace

BOOL EnumDisplayMonitors(HDC context, const RECT*, MONITORENUMPROC procedure, LPARAM parameter) try {
    for (auto& monitor : Screen().monitors()) {
        const auto handle = reinterpret_cast<HMONITOR>(static_cast<ULONG_PTR>(monitor.id));
        if (!procedure(handle, context, &monitor.area, parameter)) return FALSE;
    }
    return TRUE;
} catch (const std::runtime_error&) {
    return succeeded(ERROR_ACCESS_DENIED);
}

BOOL EnumDisplayDevicesW(LPCWSTR adapter, DWORD index, DISPLAY_DEVICEW* device, DWORD) try {
    const auto monitors = Screen().monitors();
    const auto found = std::find_if(monitors.begin(), monitors.end(), [&](const Monitor& monitor) {
        return adapter ? monitor.name == adapter && index == 0 : index-- == 0;
    });
    if (found == monitors.end()) return FALSE;
    copyText(found->name, device->DeviceName);
    copyText(adapter ? found->name : L"X server", device->DeviceString);
    device->StateFlags = DISPLAY_DEVICE_ATTACHED_TO_DESKTOP | (adapter ? DISPLAY_DEVICE_ATTACHED : 0);
    return TRUE;
} catch (const std::runtime_error&) {
    return FALSE;
}

BOOL EnumDisplaySettingsW(LPCWSTR adapter, DWORD mode, DEVMODEW* settings) try {
    const Screen screen;
    const auto monitor = findMonitor(screen.monitors(), adapter);
    if (!monitor || mode != ENUM_CURRENT_SETTINGS) return FALSE;
    const auto& area = monitor->area;
    settings->dmPosition = {area.left, area.top};
    settings->dmBitsPerPel = static_cast<DWORD>(screen.bitsPerPixel());
    settings->dmPelsWidth = static_cast<DWORD>(area.right - area.left);
    settings->dmPelsHeight = static_cast<DWORD>(area.bottom - area.top);
    return TRUE;
} catch (const std::runtime_error&) {
    return FALSE;
}

HDC CreateDCW(LPCWSTR driver, LPCWSTR device, LPCWSTR, const DEVMODEW*) try {
    auto context = std::make_shared<Context>();
    auto& camera = cameraFor();
    if (device && *device) {
        const auto monitor = findMonitor(camera.monitors(), device);
        if (!monitor) return succeeded(ERROR_INVALID_PARAMETER), nullptr;
        context->area = monitor->area;
    } else if (driver && std::wstring_view(driver) == L"DISPLAY") {
        // As large as its monitors together, wherever they are by now.
        RECT area{};
        for (const auto& monitor : camera.monitors()) {
            area = {0, 0, std::max(area.right, monitor.area.right),
                    std::max(area.bottom, monitor.area.bottom)};
        }
        context->area = area;
    } else {
        return succeeded(ERROR_INVALID_PARAMETER), nullptr;
    }
    return openHandle(std::move(context));
} catch (const std::runtime_error&) {
    return succeeded(ERROR_ACCESS_DENIED), nullptr;
}

HDC CreateCompatibleDC(HDC) {
    return openHandle(std::make_shared<Context>());
}

BOOL DeleteDC(HDC context) {
    return objectOf<Context>(context) ? closeHandle(context) : succeeded(ERROR_INVALID_HANDLE);
}

HANDLE CreateDIBSection(HDC, const BITMAPINFO* about, UINT, void** pixels, HANDLE, DWORD) try {
    const auto& header = about->bmiHeader;
    const bool isKnown = header.biBitCount == 16 || header.biBitCount == 32;
    if (!isKnown || header.biCompression != BI_RGB || header.biWidth <= 0 || header.biHeight == 0) {
        return succeeded(ERROR_INVALID_PARAMETER), nullptr;
    }
    auto bitmap = std::make_shared<Bitmap>(header);
    *pixels = bitmap->pixels.get();
    return openHandle(std::move(bitmap));
} catch (const std::bad_alloc&) {
    return succeeded(ERROR_NOT_ENOUGH_MEMORY), nullptr;
}

HANDLE SelectObject(HDC handle, HANDLE bitmap) {
    const auto context = objectOf<Context>(handle);
    return context ? std::exchange(context->bitmap, bitmap) : nullptr;
}

BOOL DeleteObject(HANDLE object) {
    // Nothing is kept of a brush.
    if (objectOf<Bitmap>(object)) closeHandle(object);
    return TRUE;
}

BOOL BitBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
            DWORD) try {
    const auto to = objectOf<Context>(target), from = objectOf<Context>(source);
    const auto bitmap = to ? objectOf<Bitmap>(to->bitmap) : nullptr;
    if (!bitmap || !from || !from->area) return succeeded(ERROR_INVALID_HANDLE);
    if (x < 0 || y < 0 || width <= 0 || height <= 0 || width > bitmap->width - x ||
        height > bitmap->height - y) {
        return succeeded(ERROR_INVALID_PARAMETER);
    }
    const int left = from->area->left + sourceX, top = from->area->top + sourceY;
    const RECT area{left, top, left + width, top + height};
    auto& camera = cameraFor(area);
    if (camera.bitsPerPixel() != bitmap->bitsPerPixel) return succeeded(ERROR_NOT_SUPPORTED);
    const auto* row = camera.take(area);
    // The screen has shrunk.
    if (!row) return succeeded(ERROR_INVALID_PARAMETER);
    // Asked afterwards: what was locked meanwhile is not for anybody's eyes.
    const bool isHidden = isLogonScreenShown();
    const auto size = static_cast<std::size_t>(width * bitmap->bitsPerPixel / 8);
    for (int i = 0; i < height; ++i, row += camera.stride(static_cast<std::size_t>(width))) {
        auto* const place = bitmap->at(x, y + i);
        if (isHidden) {
            std::memset(place, plainSurface, size);
        } else if (bitmap->bitsPerPixel == 16) {
            copyWith15Bits(place, row, size);
        } else {
            std::memcpy(place, row, size);
        }
    }
    return TRUE;
} catch (const std::runtime_error&) {
    // No screen, no memory, or nobody knows whose screen it is.
    return succeeded(ERROR_ACCESS_DENIED);
}

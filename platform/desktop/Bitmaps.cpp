// Pictures of the screen in memory. Real, on X11.

#include <xcb/xfixes.h>

#include <algorithm>
#include <cstring>
#include <numeric>
#include <optional>
#include <stdexcept>
#include <system_error>

#include "platform/desktop/Composition.h"
#include "platform/desktop/ForeignWindows.h"
#include "platform/desktop/Pixels.h"
#include "platform/state/Database.h"
#include "platform/system/Errors.h"
#include "platform/system/Object.h"
#include "winerror.h"
#include "wingdi.h"

using namespace platform;

namespace {

// The bytes of a row. They are a multiple of four.
std::size_t strideOf(int bitsPerPixel, int width) {
    return (static_cast<std::size_t>(bitsPerPixel) * static_cast<std::size_t>(width) + 31) / 32 * 4;
}

class Bitmap final : public Object {
public:
    explicit Bitmap(const BITMAPINFOHEADER& about)
        : width(about.biWidth),
          height(std::abs(about.biHeight)),
          bitsPerPixel(about.biBitCount),
          isTopDown(about.biHeight < 0),
          stride(strideOf(bitsPerPixel, width)),
          _memory(PictureMemory::take(stride * static_cast<std::size_t>(height))) {
        std::memset(pixels(), 0, _memory->size());
    }

    std::uint8_t* pixels() const { return static_cast<std::uint8_t*>(_memory->address()); }

    std::uint8_t* at(int x, int y) const {
        const auto row = static_cast<std::size_t>(isTopDown ? y : height - 1 - y);
        return pixels() + row * stride + static_cast<std::size_t>(x * bitsPerPixel / 8);
    }

    const int width;
    const int height;
    const int bitsPerPixel;
    const bool isTopDown;
    const std::size_t stride;

private:
    const PictureMemory::Pointer _memory;
};

class CompatibleBitmap final : public Object {
public:
    CompatibleBitmap(int width, int height) : surface(Composition::open(), width, height) {}

    Surface surface;
};

// A device context: the target or the source of drawing.
class Context final : public Object {
public:
    // For the context of a single window.
    std::shared_ptr<Composition> composition;
    xcb_window_t window = XCB_NONE;
    unsigned opening = 0;
    // The monitors that the context shows. Empty for a context in memory.
    std::vector<RECT> monitors;
    POINT origin{};
    HANDLE bitmap = nullptr;
};

// Takes pictures for one thread, which may need thirty a second.
class Camera {
public:
    Camera() {
        const std::uint32_t events = XCB_EVENT_MASK_STRUCTURE_NOTIFY;
        xcb_change_window_attributes(_screen.connection(), _screen.root(), XCB_CW_EVENT_MASK, &events);
    }

    const Screen& screen() const { return _screen; }
    // Asks the X server only after a change of the monitors.
    const std::vector<Monitor>& monitors() {
        bool isCurrent = !_monitors.empty();
        while (const XcbReply<xcb_generic_event_t> event{xcb_poll_for_event(_screen.connection())}) {
            isCurrent = false;
        }
        if (!isCurrent) _monitors = _screen.monitors();
        return _monitors;
    }

    // Returns null when the area is not on the screen.
    const std::uint8_t* take(const RECT& area) {
        const auto width = static_cast<std::uint16_t>(area.right - area.left);
        const auto height = static_cast<std::uint16_t>(area.bottom - area.top);
        const std::size_t size = strideOf(_bitsPerPixel, width) * height;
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

    // Returns null when the X server does not tell.
    XcbReply<xcb_xfixes_get_cursor_image_reply_t> pointer() {
        auto* const connection = _screen.connection();
        if (!_screen.hasExtension(xcb_xfixes_id)) return {};
        // The extension must first be told the version to use.
        if (!std::exchange(_isPointerKnown, true)) {
            XcbReply<xcb_xfixes_query_version_reply_t>(xcb_xfixes_query_version_reply(
                connection, xcb_xfixes_query_version(connection, 4, 0), nullptr));
        }
        return XcbReply<xcb_xfixes_get_cursor_image_reply_t>(
            xcb_xfixes_get_cursor_image_reply(connection, xcb_xfixes_get_cursor_image(connection), nullptr));
    }

    int bitsPerPixel() const { return _bitsPerPixel; }
    bool isAlive() const { return _screen.isAlive(); }
    // Whether the memory is large enough for the area. Smaller memory on the server's side is freed with the
    // connection.
    bool hasRoomFor(const RECT& area) const {
        return !_pixels || _pixels->size() >= strideOf(_bitsPerPixel, area.right - area.left) *
                                                  static_cast<std::size_t>(area.bottom - area.top);
    }

private:
    const Screen _screen;
    const int _bitsPerPixel = _screen.bitsPerPixel();
    std::vector<Monitor> _monitors;
    bool _isPointerKnown = false;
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

// With 16 bits, the X server has six bits of green and a bitmap has five.
void copyWith15Bits(std::uint8_t* target, const std::uint8_t* source, std::size_t size) {
    for (std::size_t i = 0; i < size; i += 2) {
        std::uint16_t pixel;
        std::memcpy(&pixel, source + i, 2);
        pixel = static_cast<std::uint16_t>((pixel >> 1 & 0x7FE0) | (pixel & 0x1F));
        std::memcpy(target + i, &pixel, 2);
    }
}

// With ten bits for each colour, the X server has two bits more than a bitmap.
void copyWith24Bits(std::uint8_t* target, const std::uint8_t* source, std::size_t size) {
    for (std::size_t i = 0; i < size; i += 4) {
        std::uint32_t pixel;
        std::memcpy(&pixel, source + i, 4);
        pixel = (pixel >> 6 & 0xFF0000) | (pixel >> 4 & 0xFF00) | (pixel >> 2 & 0xFF);
        std::memcpy(target + i, &pixel, 4);
    }
}

// Copies rows of the X server into the bitmap. Hidden rows get a plain colour.
void copyRows(const Bitmap& bitmap, const RECT& place, const Screen& screen, const std::uint8_t* pixels,
              std::size_t stride, bool isHidden) {
    const int depth = screen.screen().root_depth;
    const auto size = static_cast<std::size_t>((place.right - place.left) * bitmap.bitsPerPixel / 8);
    for (int y = place.top; y < place.bottom; ++y, pixels += stride) {
        auto* const row = bitmap.at(place.left, y);
        if (isHidden) {
            std::memset(row, plainSurface, size);
        } else if (depth == 16) {
            copyWith15Bits(row, pixels, size);
        } else if (depth == 30) {
            copyWith24Bits(row, pixels, size);
        } else {
            std::memcpy(row, pixels, size);
        }
    }
}

// Returns nothing when no monitor has this name.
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
    for (auto& monitor : ownScreen().monitors()) {
        const auto handle = reinterpret_cast<HMONITOR>(static_cast<ULONG_PTR>(monitor.id));
        if (!procedure(handle, context, &monitor.area, parameter)) return FALSE;
    }
    return TRUE;
} catch (const std::runtime_error&) {
    return succeeded(ERROR_ACCESS_DENIED);
}

BOOL EnumDisplayDevicesW(LPCWSTR adapter, DWORD index, DISPLAY_DEVICEW* device, DWORD) try {
    const auto monitors = ownScreen().monitors();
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
    const auto& screen = ownScreen();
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
        context->monitors = {monitor->area};
        context->origin = {monitor->area.left, monitor->area.top};
    } else if (driver && std::wstring_view(driver) == L"DISPLAY") {
        for (const auto& monitor : camera.monitors()) context->monitors.push_back(monitor.area);
    } else {
        return succeeded(ERROR_INVALID_PARAMETER), nullptr;
    }
    return openHandle(std::move(context));
} catch (const std::runtime_error&) {
    return succeeded(ERROR_ACCESS_DENIED), nullptr;
}

HDC GetWindowDC(HWND handle) try {
    auto context = std::make_shared<Context>();
    context->composition = Composition::open();
    context->window =
        handle == GetDesktopWindow() ? context->composition->screen().root() : toForeignWindow(handle);
    const auto lock = context->composition->take();
    if (handle != GetDesktopWindow()) {
        const auto* const window = context->composition->tree().find(context->window);
        if (!window) return succeeded(ERROR_INVALID_WINDOW_HANDLE), nullptr;
        context->opening = window->opening;
    }
    return openHandle(std::move(context));
} catch (const std::runtime_error&) {
    return succeeded(ERROR_NOT_SUPPORTED), nullptr;
}

HANDLE CreateCompatibleBitmap(HDC, int width, int height) try {
    if (width <= 0 || height <= 0) return succeeded(ERROR_INVALID_PARAMETER), nullptr;
    return openHandle(std::make_shared<CompatibleBitmap>(width, height));
} catch (const std::runtime_error&) {
    return succeeded(ERROR_NOT_SUPPORTED), nullptr;
}

HDC CreateCompatibleDC(HDC) {
    return openHandle(std::make_shared<Context>());
}

BOOL DeleteDC(HDC context) {
    return objectOf<Context>(context) ? closeHandle(context) : succeeded(ERROR_INVALID_HANDLE);
}

HANDLE CreateDIBSection(HDC, const BITMAPINFO* about, UINT, void** pixels, HANDLE, DWORD) try {
    const auto& header = about->bmiHeader;
    const bool isKnown = header.biBitCount == 8 || header.biBitCount == 16 || header.biBitCount == 32;
    if (!isKnown || header.biCompression != BI_RGB || header.biWidth <= 0 || header.biHeight == 0) {
        return succeeded(ERROR_INVALID_PARAMETER), nullptr;
    }
    auto bitmap = std::make_shared<Bitmap>(header);
    *pixels = bitmap->pixels();
    return openHandle(std::move(bitmap));
} catch (const std::system_error&) {
    return succeeded(ERROR_NOT_ENOUGH_MEMORY), nullptr;
}

UINT GetSystemPaletteEntries(HDC context, UINT start, UINT count, PALETTEENTRY* entries) try {
    const auto& screen = ownScreen();
    const auto size = static_cast<UINT>(1) << screen.screen().root_depth;
    if (!objectOf<Context>(context) || size > 256 || start >= size) return 0;
    auto* const connection = screen.connection();
    // A program may have installed colours of its own.
    const XcbReply<xcb_list_installed_colormaps_reply_t> installed(xcb_list_installed_colormaps_reply(
        connection, xcb_list_installed_colormaps(connection, screen.root()), nullptr));
    if (!installed || installed->cmaps_len == 0) return 0;
    std::vector<std::uint32_t> numbers(std::min(count, size - start));
    std::iota(numbers.begin(), numbers.end(), start);
    const XcbReply<xcb_query_colors_reply_t> reply(xcb_query_colors_reply(
        connection,
        xcb_query_colors(connection, *xcb_list_installed_colormaps_cmaps(installed.get()),
                         static_cast<std::uint32_t>(numbers.size()), numbers.data()),
        nullptr));
    if (!reply) return 0;
    const auto* const colours = xcb_query_colors_colors(reply.get());
    std::transform(colours, colours + reply->colors_len, entries, [](const xcb_rgb_t& colour) {
        return PALETTEENTRY{static_cast<BYTE>(colour.red >> 8), static_cast<BYTE>(colour.green >> 8),
                            static_cast<BYTE>(colour.blue >> 8), 0};
    });
    return reply->colors_len;
} catch (const std::runtime_error&) {
    return 0;
}

int GetDIBits(HDC, HANDLE handle, UINT start, UINT count, void* pixels, BITMAPINFO* about, UINT) {
    const auto bitmap = objectOf<Bitmap>(handle);
    if (!bitmap) return succeeded(ERROR_INVALID_HANDLE);
    auto& header = about->bmiHeader;
    if (!pixels) {
        header = {sizeof header, bitmap->width, bitmap->height, 1, static_cast<WORD>(bitmap->bitsPerPixel),
                  BI_RGB};
        return 1;
    }
    const auto rows = std::min(
        count, static_cast<UINT>(bitmap->height) - std::min(start, static_cast<UINT>(bitmap->height)));
    auto* target = static_cast<std::uint8_t*>(pixels);
    for (UINT i = start; i < start + rows; ++i, target += bitmap->stride) {
        const int y = static_cast<int>(i);
        std::memcpy(target, bitmap->at(0, header.biHeight < 0 ? y : bitmap->height - 1 - y), bitmap->stride);
    }
    return static_cast<int>(rows);
}

BOOL GetCursorInfo(CURSORINFO* information) try {
    const auto image = cameraFor().pointer();
    if (!image) return succeeded(ERROR_ACCESS_DENIED);
    information->flags = CURSOR_SHOWING;
    information->hCursor = reinterpret_cast<HCURSOR>(ULONG_PTR{image->cursor_serial} + 1);
    information->ptScreenPos = {image->x, image->y};
    return TRUE;
} catch (const std::runtime_error&) {
    return succeeded(ERROR_ACCESS_DENIED);
}

BOOL GetIconInfo(HCURSOR, ICONINFO* information) try {
    const auto image = cameraFor().pointer();
    if (!image || image->width == 0 || image->height == 0) return succeeded(ERROR_INVALID_HANDLE);
    auto bitmap = std::make_shared<Bitmap>(
        BITMAPINFOHEADER{sizeof(BITMAPINFOHEADER), image->width, -LONG{image->height}, 1, 32, BI_RGB});
    const auto* const source = xcb_xfixes_get_cursor_image_cursor_image(image.get());
    std::transform(source, source + image->width * image->height,
                   reinterpret_cast<std::uint32_t*>(bitmap->pixels()), withFullColours);
    *information = {FALSE, image->xhot, image->yhot, nullptr, openHandle(std::move(bitmap))};
    return TRUE;
} catch (const std::runtime_error&) {
    return succeeded(ERROR_ACCESS_DENIED);
}

HANDLE SelectObject(HDC handle, HANDLE bitmap) {
    const auto context = objectOf<Context>(handle);
    return context ? std::exchange(context->bitmap, bitmap) : nullptr;
}

BOOL DeleteObject(HANDLE object) {
    // A brush has no data to delete.
    if (objectOf<Bitmap>(object) || objectOf<CompatibleBitmap>(object)) closeHandle(object);
    return TRUE;
}

BOOL BitBlt(HDC target, int x, int y, int width, int height, HDC source, int sourceX, int sourceY,
            DWORD operation) try {
    const auto to = objectOf<Context>(target), from = objectOf<Context>(source);
    if (!to || width <= 0 || height <= 0) return succeeded(ERROR_INVALID_PARAMETER);
    if (const auto drawn = objectOf<CompatibleBitmap>(to->bitmap)) {
        auto& composition = *drawn->surface.composition;
        const auto lock = composition.take();
        if (operation == BLACKNESS) {
            composition.clear(drawn->surface.picture, x, y, width, height);
            return TRUE;
        }
        if (!from || from->composition != drawn->surface.composition) return succeeded(ERROR_INVALID_HANDLE);
        const auto* const window = composition.tree().find(from->window);
        if (window && window->opening != from->opening) return TRUE;
        composition.draw(drawn->surface.picture, x, y, width, height, from->window, sourceX, sourceY);
        return TRUE;
    }

    const auto bitmap = objectOf<Bitmap>(to->bitmap);
    if (!bitmap || !from) return succeeded(ERROR_INVALID_HANDLE);
    if (x < 0 || y < 0 || width > bitmap->width - x || height > bitmap->height - y) {
        return succeeded(ERROR_INVALID_PARAMETER);
    }
    if (const auto composed = objectOf<CompatibleBitmap>(from->bitmap)) {
        auto& surface = composed->surface;
        if (surface.composition->screen().bitsPerPixel() != bitmap->bitsPerPixel) {
            return succeeded(ERROR_NOT_SUPPORTED);
        }
        const auto lock = surface.composition->take();
        const auto* const pixels = surface.fetch(sourceX, sourceY, width, height);
        if (!pixels) return succeeded(ERROR_INVALID_PARAMETER);
        copyRows(*bitmap, {x, y, x + width, y + height}, surface.composition->screen(), pixels,
                 strideOf(bitmap->bitsPerPixel, width), isLogonScreenShown());
        return TRUE;
    }
    if (from->monitors.empty()) return succeeded(ERROR_INVALID_HANDLE);
    const int left = from->origin.x + sourceX, top = from->origin.y + sourceY;
    const RECT area{left, top, left + width, top + height};
    auto& camera = cameraFor(area);
    if (camera.bitsPerPixel() != bitmap->bitsPerPixel) return succeeded(ERROR_NOT_SUPPORTED);
    const auto* const pixels = camera.take(area);
    // The screen has become smaller.
    if (!pixels) return succeeded(ERROR_INVALID_PARAMETER);
    // Ask after taking the picture: if the screen was locked meanwhile, the picture must not be shown.
    const bool isHidden = isLogonScreenShown();
    const auto stride = strideOf(bitmap->bitsPerPixel, width);
    // Areas outside of the monitors are not copied.
    for (const auto& monitor : from->monitors) {
        const RECT part{std::max(left, monitor.left), std::max(top, monitor.top),
                        std::min(area.right, monitor.right), std::min(area.bottom, monitor.bottom)};
        if (part.left >= part.right || part.top >= part.bottom) continue;
        const int dx = x - left, dy = y - top;
        copyRows(*bitmap, {part.left + dx, part.top + dy, part.right + dx, part.bottom + dy}, camera.screen(),
                 pixels + static_cast<std::size_t>(part.top - top) * stride +
                     static_cast<std::size_t>((part.left - left) * bitmap->bitsPerPixel / 8),
                 stride, isHidden);
    }
    return TRUE;
} catch (const std::runtime_error&) {
    // There is no screen or no memory, or the screen's user is unknown.
    return succeeded(ERROR_ACCESS_DENIED);
}

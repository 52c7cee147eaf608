/*
 * Offers DXGI screen duplication on top of an X server, with pictures in shared memory. A factory
 * lists one adapter, whose outputs are the monitors, and an output creates duplications.
 * AcquireNextFrame reads X events, waits for damage or pointer news, has the server write the
 * monitor's pixels into a free buffer and hands them out as a texture. CopyResource and Map pass
 * on that same buffer without copying pixels. A frame must be released before the next is
 * acquired, and a change of monitors or desktop is answered with DXGI_ERROR_ACCESS_LOST.
 */
#include <poll.h>
#include <xcb/damage.h>
#include <xcb/randr.h>
#include <xcb/shm.h>
#include <xcb/xfixes.h>
#include <xcb/xinput.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <mutex>
#include <stdexcept>
#include <thread>

#include "d3d11.h"
#include "platform/desktop/Pixels.h"
#include "platform/desktop/Screen.h"
#include "platform/state/Database.h"

using namespace platform;
using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

constexpr UINT bytesPerPixel = 4;

// Whether the desktop of this duplication is still the visible one.
bool hasScreen(bool isLogonDesktop) {
    // If the database can't tell, the desktop counts as not visible, so no picture is given out in
    // doubt.
    try {
        return isLogonScreenShown() == isLogonDesktop;
    } catch (const database::Error&) {
        return false;
    }
}

class Texture final : public ID3D11Texture2D, public IDXGIResource {
public:
    explicit Texture(const D3D11_TEXTURE2D_DESC& description, std::shared_ptr<Pixels> pixels = {})
        : pixels(std::move(pixels)), _description(description) {}

    void GetDesc(D3D11_TEXTURE2D_DESC* description) override { *description = _description; }
    UINT width() const { return _description.Width; }

    // Null in a texture from CreateTexture2D until CopyResource fills it. While a texture holds
    // the buffer, freePixels does not hand it out for a new picture.
    std::shared_ptr<Pixels> pixels;

private:
    const D3D11_TEXTURE2D_DESC _description;
};

class Device final : public ID3D11Device {
    HRESULT CreateTexture2D(const D3D11_TEXTURE2D_DESC* description, const void*,
                            ID3D11Texture2D** texture) override {
        *texture = new Texture(*description);
        return S_OK;
    }
};

class Context final : public ID3D11DeviceContext {
    void CopyResource(ID3D11Resource* target, ID3D11Resource* source) override {
        // Shares the buffer instead of copying it. The target keeps its picture after the source
        // is gone, because later pictures go into other buffers.
        static_cast<Texture*>(target)->pixels = static_cast<Texture*>(source)->pixels;
    }
    HRESULT Map(ID3D11Resource* resource, UINT, D3D11_MAP, UINT, D3D11_MAPPED_SUBRESOURCE* mapped) override {
        const auto& texture = *static_cast<Texture*>(resource);
        if (!texture.pixels) return E_INVALIDARG;
        // Rows have no padding: a texture 1920 pixels wide has a pitch of 7680 bytes.
        const auto pitch = texture.width() * bytesPerPixel;
        *mapped = {texture.pixels->address(), pitch, static_cast<UINT>(texture.pixels->size())};
        return S_OK;
    }
    void Unmap(ID3D11Resource*, UINT) override {}
};

class Duplication final : public IDXGIOutputDuplication {
public:
    // Throws std::runtime_error when the X server does not support it.
    explicit Duplication(const Monitor& monitor);

    HRESULT AcquireNextFrame(UINT milliseconds, DXGI_OUTDUPL_FRAME_INFO* information,
                             IDXGIResource** desktop) override;
    HRESULT GetFramePointerShape(UINT size, void* shape, UINT* required,
                                 DXGI_OUTDUPL_POINTER_SHAPE_INFO* information) override;
    HRESULT ReleaseFrame() override;

private:
    UINT width() const { return static_cast<UINT>(_monitor.area.right - _monitor.area.left); }
    UINT height() const { return static_cast<UINT>(_monitor.area.bottom - _monitor.area.top); }

    void readEvents();
    void watchPointer();
    bool isCurrent() const;
    HRESULT grab();
    std::shared_ptr<Pixels> freePixels();
    DXGI_OUTDUPL_POINTER_POSITION pointerPosition() const;

    const Screen _screen;
    const Monitor _monitor;
    // The logon screen has no picture here. It gives one picture with a plain colour.
    const bool _isLogon = isOnLogonDesktop();
    // The X server assigns event numbers at run time. These are the first numbers of the
    // extensions, to which readEvents adds the offset of the event.
    std::uint8_t _damageEvent;
    std::uint8_t _fixesEvent;
    std::uint8_t _randrEvent;
    xcb_damage_damage_t _damage;

    // Starts as true, like _hasNewShape, so the first frame brings a picture and a pointer shape
    // without waiting for a change.
    bool _isDamaged = true;
    bool _isElsewhere = false;
    bool _hasPointerMoved = false;
    bool _hasNewShape = true;
    bool _isPointerWatched = false;
    // Is not reset: once the monitor has gone or changed, this duplication stays lost and the
    // caller needs a new one.
    bool _areMonitorsOthers = false;
    bool _isFrameHeld = false;
    // All buffers made so far, for reuse. One is free when this list is its only owner.
    std::vector<std::shared_ptr<Pixels>> _pixels;
    std::shared_ptr<Pixels> _latest;
    XcbReply<xcb_xfixes_get_cursor_image_reply_t> _shape;
};

template <typename Cookie>
void must(const Screen& screen, Cookie cookie, const char* what) {
    // Waits for the server's answer, so a refused request is noticed here and not later as an
    // event.
    const XcbReply<xcb_generic_error_t> error(xcb_request_check(screen.connection(), cookie));
    if (error) throw std::runtime_error(what);
}

Duplication::Duplication(const Monitor& monitor) : _monitor(monitor) {
    auto* const connection = _screen.connection();
    // A screen with depth 30 also uses 32 bits per pixel, but has 10 bits per colour, so the first
    // test alone would let it pass.
    if (_screen.bitsPerPixel() != 8 * bytesPerPixel || _screen.screen().root_depth == 30) {
        throw std::runtime_error("the screen has more or fewer colours than a picture");
    }
    for (auto* const extension : {&xcb_damage_id, &xcb_xfixes_id, &xcb_shm_id, &xcb_randr_id}) {
        if (!_screen.hasExtension(*extension)) throw std::runtime_error("the screen can't be duplicated");
    }
    _damageEvent = xcb_get_extension_data(connection, &xcb_damage_id)->first_event;
    _fixesEvent = xcb_get_extension_data(connection, &xcb_xfixes_id)->first_event;
    _randrEvent = xcb_get_extension_data(connection, &xcb_randr_id)->first_event;
    // Each extension must first be told the version to use.
    XcbReply<xcb_xfixes_query_version_reply_t>(
        xcb_xfixes_query_version_reply(connection, xcb_xfixes_query_version(connection, 4, 0), nullptr));
    XcbReply<xcb_damage_query_version_reply_t>(
        xcb_damage_query_version_reply(connection, xcb_damage_query_version(connection, 1, 1), nullptr));

    // Monitors that a user defines in software are only reported as a change of the root window.
    const std::uint32_t events = XCB_EVENT_MASK_STRUCTURE_NOTIFY;
    xcb_change_window_attributes(connection, _screen.root(), XCB_CW_EVENT_MASK, &events);
    xcb_randr_select_input(connection, _screen.root(),
                           XCB_RANDR_NOTIFY_MASK_SCREEN_CHANGE | XCB_RANDR_NOTIFY_MASK_CRTC_CHANGE |
                               XCB_RANDR_NOTIFY_MASK_OUTPUT_CHANGE);
    xcb_xfixes_select_cursor_input(connection, _screen.root(), XCB_XFIXES_CURSOR_NOTIFY_MASK_DISPLAY_CURSOR);
    _damage = xcb_generate_id(connection);
    must(_screen,
         xcb_damage_create_checked(connection, _damage, _screen.root(), XCB_DAMAGE_REPORT_LEVEL_BOUNDING_BOX),
         "the screen does not tell of its changes");
    // The monitors may have changed since the caller has read them.
    const auto monitors = _screen.monitors();
    if (std::find(monitors.begin(), monitors.end(), monitor) == monitors.end()) _areMonitorsOthers = true;
}

void Duplication::watchPointer() {
    // Runs once. The flag is set even without the input extension; then new pointer shapes still
    // count as news, but movements don't.
    if (std::exchange(_isPointerWatched, true) || !_screen.hasExtension(xcb_input_id)) return;
    auto* const connection = _screen.connection();
    XcbReply<xcb_input_xi_query_version_reply_t>(
        xcb_input_xi_query_version_reply(connection, xcb_input_xi_query_version(connection, 2, 2), nullptr));
    // The request expects the mask words directly behind the head. The 1 in the head is their
    // number.
    struct {
        xcb_input_event_mask_t head;
        std::uint32_t mask;
    } mask{{XCB_INPUT_DEVICE_ALL_MASTER, 1}, XCB_INPUT_XI_EVENT_MASK_RAW_MOTION};
    xcb_input_xi_select_events(connection, _screen.root(), 1, &mask.head);
    // No reply is awaited here, so the request would otherwise stay in the connection's buffer.
    xcb_flush(connection);
}

void Duplication::readEvents() {
    const auto touches = [&](const xcb_rectangle_t& area) {
        // Right and bottom edges lie outside. For a monitor from 1920 to 3840, damage at x 1900
        // with width 20 ends at 1920 and does not touch it.
        return area.x < _monitor.area.right && area.x + area.width > _monitor.area.left &&
               area.y < _monitor.area.bottom && area.y + area.height > _monitor.area.top;
    };
    while (const XcbReply<xcb_generic_event_t> event{xcb_poll_for_event(_screen.connection())}) {
        // The top bit marks events sent by other clients and is not part of the type.
        const std::uint8_t type = event->response_type & 0x7F;
        if (type == _damageEvent + XCB_DAMAGE_NOTIFY) {
            const auto& damage = *reinterpret_cast<const xcb_damage_notify_event_t*>(event.get());
            (touches(damage.area) ? _isDamaged : _isElsewhere) = true;
        } else if (type == _fixesEvent + XCB_XFIXES_CURSOR_NOTIFY) {
            _hasNewShape = true;
        } else if (type == XCB_GE_GENERIC) {
            // Raw pointer motion is the only generic event selected on this connection, so its
            // content needs no look.
            _hasPointerMoved = true;
        } else if (type == XCB_CONFIGURE_NOTIFY || type == _randrEvent + XCB_RANDR_SCREEN_CHANGE_NOTIFY ||
                   type == _randrEvent + XCB_RANDR_NOTIFY) {
            const auto monitors = _screen.monitors();
            // The event may concern another monitor. This one is lost only if no monitor equals
            // the remembered one any more.
            if (std::find(monitors.begin(), monitors.end(), _monitor) == monitors.end()) {
                _areMonitorsOthers = true;
            }
        }
    }
}

bool Duplication::isCurrent() const {
    return !_areMonitorsOthers && _screen.isAlive() && hasScreen(_isLogon);
}

HRESULT Duplication::AcquireNextFrame(UINT milliseconds, DXGI_OUTDUPL_FRAME_INFO* information,
                                      IDXGIResource** desktop) {
    // The flag stays set until ReleaseFrame, so a second call without a release fails at once.
    if (_isFrameHeld) return DXGI_ERROR_INVALID_CALL;
    const auto deadline = Clock::now() + std::chrono::milliseconds(milliseconds);
    while (true) {
        readEvents();
        // Comes after readEvents, which may just have found that the monitors changed. It is
        // repeated after each wait.
        if (!isCurrent()) return DXGI_ERROR_ACCESS_LOST;
        const bool isPointerNews = _isPointerWatched && (_hasPointerMoved || _hasNewShape);
        // The logon desktop gives its one picture while _latest is empty; later calls run into the
        // timeout. Elsewhere, pointer news ends the wait only after the caller has asked for a
        // shape.
        if (_isLogon ? !_latest : _isDamaged || isPointerNews) break;

        // Rounds up, so that 0.4 ms left becomes a wait of 1 ms and not an early timeout. With a
        // timeout of 0, waiting events are still read once before giving up.
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - Clock::now());
        if (left <= 0ms) return DXGI_ERROR_WAIT_TIMEOUT;
        // The X server reports the next change only after this. Changes elsewhere on the screen need no quick
        // answer.
        if (std::exchange(_isElsewhere, false)) {
            // Collects a burst of changes for up to 10 ms, or less if the deadline is nearer: with
            // 4 ms left it sleeps 4 ms.
            std::this_thread::sleep_for(std::min<Clock::duration>(left, 10ms));
            xcb_damage_subtract(_screen.connection(), _damage, XCB_NONE, XCB_NONE);
        }
        // The subtract request may still be in the local buffer. Without sending it, poll could
        // wait for a report that the server holds back.
        xcb_flush(_screen.connection());
        pollfd source{xcb_get_file_descriptor(_screen.connection()), POLLIN, 0};
        poll(&source, 1, static_cast<int>(left.count()));
    }

    *information = {};
    // With pointer news alone, the last picture is handed out again and LastPresentTime stays 0,
    // which tells the caller that the picture is the same.
    if (std::exchange(_isDamaged, false) || !_latest) {
        information->LastPresentTime = Clock::now().time_since_epoch().count();
        if (const auto result = grab(); FAILED(result)) {
            // Puts the mark back, so the change isn't forgotten and the next call tries again.
            _isDamaged = true;
            return result;
        }
    }
    // Cleared before the position is asked for below, which covers the movements read so far.
    // Later ones arrive as new events.
    _hasPointerMoved = false;
    if (!_isLogon && (_hasNewShape || _isPointerWatched)) {
        if (std::exchange(_hasNewShape, false)) {
            auto* const connection = _screen.connection();
            _shape.reset(xcb_xfixes_get_cursor_image_reply(connection,
                                                           xcb_xfixes_get_cursor_image(connection), nullptr));
            // A shape of 24 by 24 pixels gives 2304 bytes. The size stays 0 when the shape is
            // unchanged or could not be read, so the caller need not fetch it.
            if (_shape) information->PointerShapeBufferSize = bytesPerPixel * _shape->width * _shape->height;
        }
        // Each output has its own connection. Only one of them asks at a time.
        static std::mutex oneAtATime;
        const std::lock_guard lock(oneAtATime);
        information->PointerPosition = pointerPosition();
        information->LastMouseUpdateTime = Clock::now().time_since_epoch().count();
    }
    D3D11_TEXTURE2D_DESC description{};
    description.Width = width();
    description.Height = height();
    description.Format = DXGI_FORMAT_B8G8R8A8_UNORM;
    *desktop = new Texture(description, _latest);
    _isFrameHeld = true;
    return S_OK;
}

// Gives the top left corner of the pointer's picture relative to the monitor. With the monitor's
// left edge at 1920, the pointer at 2000 and a hot spot of 4, x is 76. At the edge itself x is -4,
// so negative values are normal.
DXGI_OUTDUPL_POINTER_POSITION Duplication::pointerPosition() const {
    auto* const connection = _screen.connection();
    const XcbReply<xcb_query_pointer_reply_t> pointer(
        xcb_query_pointer_reply(connection, xcb_query_pointer(connection, _screen.root()), nullptr));
    // Without a position or shape the pointer is reported as invisible.
    if (!pointer || !_shape) return {};
    const auto& area = _monitor.area;
    const bool isHere = pointer->root_x >= area.left && pointer->root_x < area.right &&
                        pointer->root_y >= area.top && pointer->root_y < area.bottom;
    return {{pointer->root_x - _shape->xhot - area.left, pointer->root_y - _shape->yhot - area.top}, isHere};
}

std::shared_ptr<Pixels> Duplication::freePixels() {
    for (const auto& pixels : _pixels) {
        // A count of 1 means that neither _latest nor a texture uses the buffer. Overwriting any
        // other would change a picture that a caller still holds.
        if (pixels.use_count() == 1) return pixels;
    }
    // Grows the list only when all buffers are in use. A monitor of 1920 by 1080 needs 8294400
    // bytes for each.
    return _pixels.emplace_back(std::make_shared<Pixels>(_screen, bytesPerPixel * width() * height()));
}

HRESULT Duplication::grab() try {
    // Gives up the last picture first, so its buffer can be reused if no texture holds it. If grab
    // fails, the empty pointer makes the next AcquireNextFrame take a new picture.
    _latest = nullptr;
    auto pixels = freePixels();
    if (_isLogon) {
        std::memset(pixels->address(), plainSurface, pixels->size());
        _latest = std::move(pixels);
        return S_OK;
    }
    auto* const connection = _screen.connection();
    // Reset this before the picture is taken, so that a change meanwhile leads to another picture.
    xcb_damage_subtract(connection, _damage, XCB_NONE, XCB_NONE);
    // The server writes into the shared segment itself. Waiting for the reply ensures that the
    // pixels are complete before they are used.
    const XcbReply<xcb_shm_get_image_reply_t> reply(xcb_shm_get_image_reply(
        connection,
        xcb_shm_get_image(connection, _screen.root(), static_cast<std::int16_t>(_monitor.area.left),
                          static_cast<std::int16_t>(_monitor.area.top), static_cast<std::uint16_t>(width()),
                          static_cast<std::uint16_t>(height()), ~0U, XCB_IMAGE_FORMAT_Z_PIXMAP,
                          pixels->segment, 0),
        nullptr));
    // The screen is now smaller than the monitor, or was locked meanwhile.
    if (!reply || !isCurrent()) return DXGI_ERROR_ACCESS_LOST;
    _latest = std::move(pixels);
    return S_OK;
} catch (const std::runtime_error&) {
    return E_OUTOFMEMORY;
}

HRESULT Duplication::GetFramePointerShape(UINT size, void* shape, UINT* required,
                                          DXGI_OUTDUPL_POINTER_SHAPE_INFO* information) {
    if (!_isFrameHeld || !_shape) return DXGI_ERROR_INVALID_CALL;
    // The first request for a shape shows that the caller draws the pointer itself, so from now on
    // movements are reported. This happens even if the buffer turns out too small.
    watchPointer();
    const UINT width = _shape->width, height = _shape->height;
    *required = bytesPerPixel * width * height;
    // The needed size is already stored at this point, so the caller can retry with a larger
    // buffer while it holds the frame.
    if (size < *required) return DXGI_ERROR_MORE_DATA;
    *information = {DXGI_OUTDUPL_POINTER_SHAPE_TYPE_COLOR,
                    width,
                    height,
                    bytesPerPixel * width,
                    {_shape->xhot, _shape->yhot}};
    const auto* const source = xcb_xfixes_get_cursor_image_cursor_image(_shape.get());
    // Source and target have no gaps between rows, so one run covers the shape: 32 by 32 pixels
    // are 1024 values. The buffer must have room for 4 bytes per pixel.
    std::transform(source, source + width * height, static_cast<std::uint32_t*>(shape), withFullColours);
    return S_OK;
}

HRESULT Duplication::ReleaseFrame() {
    // Fails when no frame is held. The texture already given out stays valid, as it shares
    // ownership of its pixels.
    return std::exchange(_isFrameHeld, false) ? S_OK : DXGI_ERROR_INVALID_CALL;
}

class Output final : public IDXGIOutput1 {
public:
    explicit Output(Monitor monitor) : _monitor(std::move(monitor)) {}

    HRESULT GetDesc(DXGI_OUTPUT_DESC* description) override {
        // The X server rotates the picture itself.
        *description = {{},
                        _monitor.area,
                        TRUE,
                        DXGI_MODE_ROTATION_IDENTITY,
                        reinterpret_cast<HMONITOR>(static_cast<ULONG_PTR>(_monitor.id))};
        // Copies at most one character less than the field holds. The copy adds no end mark; the
        // zeros set above provide it.
        _monitor.name.copy(description->DeviceName, std::size(description->DeviceName) - 1);
        return S_OK;
    }
    HRESULT DuplicateOutput(IUnknown*, IDXGIOutputDuplication** duplication) override try {
        // A caller may duplicate only the desktop it runs on, and only while that one is shown.
        if (!hasScreen(isOnLogonDesktop())) return E_ACCESSDENIED;
        *duplication = new Duplication(_monitor);
        return S_OK;
    } catch (const std::runtime_error&) {
        return DXGI_ERROR_UNSUPPORTED;
    }

private:
    const Monitor _monitor;
};

class Adapter final : public IDXGIAdapter1 {
public:
    explicit Adapter(std::vector<Monitor> monitors) : _monitors(std::move(monitors)) {}

    HRESULT GetDesc1(DXGI_ADAPTER_DESC1* description) override {
        *description = {L"X server", 0, 0, 0, 0, {}};
        return S_OK;
    }
    HRESULT EnumOutputs(UINT index, IDXGIOutput** output) override {
        // Callers count up from 0 until this result ends the list. The list is the factory's state
        // and does not follow later changes.
        if (index >= _monitors.size()) return DXGI_ERROR_NOT_FOUND;
        *output = new Output(_monitors[index]);
        return S_OK;
    }

private:
    const std::vector<Monitor> _monitors;
};

class Factory final : public IDXGIFactory1 {
public:
    Factory() {
        const std::uint32_t events = XCB_EVENT_MASK_STRUCTURE_NOTIFY;
        // Selected before the monitors are read, so a change in between leaves an event that makes
        // IsCurrent check again.
        xcb_change_window_attributes(_screen.connection(), _screen.root(), XCB_CW_EVENT_MASK, &events);
        _monitors = _screen.monitors();
    }

    HRESULT EnumAdapters1(UINT index, IDXGIAdapter1** adapter) override {
        if (index > 0) return DXGI_ERROR_NOT_FOUND;
        *adapter = new Adapter(_monitors);
        return S_OK;
    }
    BOOL IsCurrent() override {
        if (!_screen.isAlive()) return FALSE;
        // Empties the event queue; what the events say doesn't matter, since the monitors are
        // compared afterwards.
        while (const XcbReply<xcb_generic_event_t> event{xcb_poll_for_event(_screen.connection())}) {
            _isUnsure = true;
        }
        // Asks the server only after an event. While the monitors differ the doubt remains, so the
        // comparison is repeated on each call, and the factory becomes current again if the old
        // arrangement returns.
        if (_isUnsure) _isUnsure = _screen.monitors() != _monitors;
        return !_isUnsure;
    }

private:
    const Screen _screen;
    std::vector<Monitor> _monitors;
    // An event of the screen has arrived, so the state must be checked.
    bool _isUnsure = false;
};

} // namespace

HRESULT CreateDXGIFactory1(IDXGIFactory1** factory) try {
    *factory = new Factory;
    return S_OK;
} catch (const std::runtime_error&) {
    return E_FAIL;
}

HRESULT D3D11CreateDevice(IDXGIAdapter1*, D3D_DRIVER_TYPE, HMODULE, UINT, const D3D_FEATURE_LEVEL* levels,
                          UINT, UINT, ID3D11Device** device, D3D_FEATURE_LEVEL* level,
                          ID3D11DeviceContext** context) {
    *device = new Device;
    *context = new Context;
    // Reports the caller's first choice as reached. The list must have an entry when level is
    // given.
    if (level) *level = levels[0];
    return S_OK;
}

#include "platform/desktop/Composition.h"

#include <xcb/composite.h>
#include <xcb/shape.h>
#include <xcb/xfixes.h>

#include <algorithm>
#include <stdexcept>
#include <string_view>
#include <utility>

namespace platform {
namespace {

template <typename Rectangle = xcb_rectangle_t>
Rectangle toRectangle(int x, int y, int width, int height) {
    return {static_cast<std::int16_t>(x), static_cast<std::int16_t>(y), static_cast<std::uint16_t>(width),
            static_cast<std::uint16_t>(height)};
}

// Adds the common area of both, relative to the window's corner, unless it is empty.
void addOverlap(std::vector<xcb_rectangle_t>& parts, const RECT& window, const RECT& other) {
    const int left = std::max(window.left, other.left), right = std::min(window.right, other.right),
              top = std::max(window.top, other.top), bottom = std::min(window.bottom, other.bottom);
    if (left >= right || top >= bottom) return;
    parts.push_back(toRectangle(left - window.left, top - window.top, right - left, bottom - top));
}

std::size_t sizeOf(const Screen& screen, int width, int height) {
    const auto bits = static_cast<std::size_t>(screen.bitsPerPixel()) * static_cast<std::size_t>(width);
    return (bits + 31) / 32 * 4 * static_cast<std::size_t>(height);
}

std::mutex sharedMutex;
std::weak_ptr<Composition> shared;

} // namespace

std::shared_ptr<Composition> Composition::current() {
    const std::lock_guard lock(sharedMutex);
    return shared.lock();
}

std::shared_ptr<Composition> Composition::open() {
    const std::lock_guard lock(sharedMutex);
    auto composition = shared.lock();
    if (!composition || !composition->_screen.isAlive()) {
        composition.reset(new Composition);
        shared = composition;
    }
    return composition;
}

Composition::Composition() : _tree(_screen) {
    auto* const connection = _screen.connection();
    if (!_screen.hasExtension(xcb_composite_id) || !_screen.hasExtension(xcb_render_id) ||
        !_screen.hasExtension(xcb_xfixes_id)) {
        throw std::runtime_error("the screen keeps no windows apart");
    }
    XcbReply<xcb_composite_query_version_reply_t>(xcb_composite_query_version_reply(
        connection, xcb_composite_query_version(connection, 0, 4), nullptr));
    XcbReply<xcb_render_query_version_reply_t>(
        xcb_render_query_version_reply(connection, xcb_render_query_version(connection, 0, 11), nullptr));
    XcbReply<xcb_xfixes_query_version_reply_t>(
        xcb_xfixes_query_version_reply(connection, xcb_xfixes_query_version(connection, 4, 0), nullptr));
    const XcbReply<xcb_render_query_pict_formats_reply_t> formats(
        xcb_render_query_pict_formats_reply(connection, xcb_render_query_pict_formats(connection), nullptr));
    if (!formats) throw std::runtime_error("the screen tells nothing of its colours");
    for (auto screen = xcb_render_query_pict_formats_screens_iterator(formats.get()); screen.rem;
         xcb_render_pictscreen_next(&screen)) {
        for (auto depth = xcb_render_pictscreen_depths_iterator(screen.data); depth.rem;
             xcb_render_pictdepth_next(&depth)) {
            const auto* const visuals = xcb_render_pictdepth_visuals(depth.data);
            for (int i = 0; i < xcb_render_pictdepth_visuals_length(depth.data); ++i) {
                _formats[visuals[i].visual] = visuals[i].format;
            }
        }
    }
    if (_formats.count(_screen.screen().root_visual) == 0) {
        throw std::runtime_error("nobody draws with this screen's colours");
    }
    constexpr std::string_view name = "_XROOTPMAP_ID";
    const XcbReply<xcb_intern_atom_reply_t> atom(
        xcb_intern_atom_reply(connection, xcb_intern_atom(connection, 0, name.size(), name.data()), nullptr));
    if (atom) _desktopPicture = atom->atom;

    xcb_grab_server(connection);
    const auto request = xcb_composite_redirect_subwindows_checked(connection, _screen.root(),
                                                                   XCB_COMPOSITE_REDIRECT_AUTOMATIC);
    const XcbReply<xcb_generic_error_t> error(xcb_request_check(connection, request));
    _tree.look();
    clearPixelsOfOtherWindows();
    xcb_ungrab_server(connection);
    xcb_flush(connection);
    if (error) throw std::runtime_error("the screen keeps no windows apart");
}

// When the connection closes, the X server draws all windows on the screen again.
Composition::~Composition() = default;

void Composition::freeze() {
    xcb_grab_server(_screen.connection());
    _isFrozen = true;
    _tree.look();
    clearPixelsOfOtherWindows();
}

void Composition::thaw() {
    if (!std::exchange(_isFrozen, false)) return;
    xcb_ungrab_server(_screen.connection());
    xcb_flush(_screen.connection());
}

// The X server fills a window's new picture with a copy of the screen. Until the program paints, this shows
// other windows. A program that hangs never paints. So these pixels are made black, and the program is asked
// to paint. This also happens to all windows when the composition starts, which the user sees as a short
// flicker.
void Composition::clearPixelsOfOtherWindows() {
    auto* const connection = _screen.connection();
    const auto& windows = _tree.windows();
    // Windows that covered this one when it got its size may have moved since.
    const auto leftPlaces = _tree.takeLeftPlaces();
    decltype(_known) known;
    for (auto window = windows.begin(); window != windows.end(); ++window) {
        if (!window->isShown) continue;
        const auto& area = window->area;
        known[window->frame] = {area, window->painting};
        const auto former = _known.find(window->frame);
        if (former != _known.end() && former->second.painting == window->painting) continue;

        std::vector<xcb_rectangle_t> strange;
        const int width = area.right - area.left, height = area.bottom - area.top;
        if (former != _known.end()) {
            const auto& old = former->second.area;
            const int oldWidth = old.right - old.left, oldHeight = old.bottom - old.top;
            if (width > oldWidth) strange.push_back(toRectangle(oldWidth, 0, width - oldWidth, height));
            if (height > oldHeight) strange.push_back(toRectangle(0, oldHeight, width, height - oldHeight));
            addOverlap(strange, area, leftPlaces);
        } else {
            strange.push_back(toRectangle(0, 0, width, height));
        }
        for (auto above = window + 1; above != windows.end(); ++above) {
            if (above->isShown) addOverlap(strange, area, above->area);
        }
        if (strange.empty()) continue;

        const auto cover = xcb_generate_id(connection);
        const std::uint32_t values[] = {_screen.screen().black_pixel, 1};
        const int border = window->border;
        xcb_create_window(connection, XCB_COPY_FROM_PARENT, cover, window->frame,
                          static_cast<std::int16_t>(-border), static_cast<std::int16_t>(-border),
                          static_cast<std::uint16_t>(width), static_cast<std::uint16_t>(height), 0,
                          XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT,
                          XCB_CW_BACK_PIXEL | XCB_CW_OVERRIDE_REDIRECT, values);
        xcb_shape_rectangles(connection, XCB_SHAPE_SO_SET, XCB_SHAPE_SK_BOUNDING, XCB_CLIP_ORDERING_UNSORTED,
                             cover, 0, 0, static_cast<std::uint32_t>(strange.size()), strange.data());
        xcb_map_window(connection, cover);
        xcb_destroy_window(connection, cover);
    }
    _known = std::move(known);
}

void Composition::draw(xcb_render_picture_t target, int x, int y, int width, int height, xcb_window_t window,
                       int sourceX, int sourceY) {
    if (window == _screen.root()) {
        return drawDesktop(target, toRectangle(x, y, width, height), sourceX, sourceY);
    }
    const auto* const found = _tree.find(window);
    const auto format = found ? _formats.find(found->visual) : _formats.end();
    if (format == _formats.end()) return;
    auto* const connection = _screen.connection();
    const auto pixmap = xcb_generate_id(connection), picture = xcb_generate_id(connection),
               shape = xcb_generate_id(connection);
    // If the window has closed meanwhile, all these calls fail, which is harmless.
    xcb_composite_name_window_pixmap(connection, found->frame, pixmap);
    xcb_render_create_picture(connection, picture, pixmap, format->second, 0, nullptr);
    // Many frames have round corners with old pixels of the screen outside. The X server ignores the shape of
    // a source, so set it as a clip region.
    xcb_xfixes_create_region_from_window(connection, shape, found->frame, XCB_SHAPE_SK_BOUNDING);
    xcb_xfixes_set_picture_clip_region(connection, target, shape,
                                       static_cast<std::int16_t>(x - sourceX + found->border),
                                       static_cast<std::int16_t>(y - sourceY + found->border));
    xcb_render_composite(connection, XCB_RENDER_PICT_OP_SRC, picture, XCB_NONE, target,
                         static_cast<std::int16_t>(sourceX), static_cast<std::int16_t>(sourceY), 0, 0,
                         static_cast<std::int16_t>(x), static_cast<std::int16_t>(y),
                         static_cast<std::uint16_t>(width), static_cast<std::uint16_t>(height));
    xcb_xfixes_set_picture_clip_region(connection, target, XCB_NONE, 0, 0);
    xcb_xfixes_destroy_region(connection, shape);
    xcb_render_free_picture(connection, picture);
    xcb_free_pixmap(connection, pixmap);
}

// The program that paints the desktop stores the picture's number in a property of the root window. Without
// it, the desktop is black.
void Composition::drawDesktop(xcb_render_picture_t target, const xcb_rectangle_t& place, int sourceX,
                              int sourceY) {
    clear(target, place.x, place.y, place.width, place.height);
    auto* const connection = _screen.connection();
    const XcbReply<xcb_get_property_reply_t> property(xcb_get_property_reply(
        connection, xcb_get_property(connection, 0, _screen.root(), _desktopPicture, XCB_ATOM_PIXMAP, 0, 1),
        nullptr));
    if (!property || xcb_get_property_value_length(property.get()) != sizeof(xcb_pixmap_t)) return;
    const auto pixmap = *static_cast<const xcb_pixmap_t*>(xcb_get_property_value(property.get()));
    const auto picture = xcb_generate_id(connection);
    const std::uint32_t isRepeated = XCB_RENDER_REPEAT_NORMAL;
    xcb_render_create_picture(connection, picture, pixmap, screenFormat(), XCB_RENDER_CP_REPEAT, &isRepeated);
    xcb_render_composite(connection, XCB_RENDER_PICT_OP_SRC, picture, XCB_NONE, target,
                         static_cast<std::int16_t>(sourceX), static_cast<std::int16_t>(sourceY), 0, 0,
                         place.x, place.y, place.width, place.height);
    xcb_render_free_picture(connection, picture);
}

void Composition::clear(xcb_render_picture_t target, int x, int y, int width, int height) {
    const auto place = toRectangle(x, y, width, height);
    xcb_render_fill_rectangles(_screen.connection(), XCB_RENDER_PICT_OP_SRC, target, {0, 0, 0, 0xFFFF}, 1,
                               &place);
}

Surface::Surface(std::shared_ptr<Composition> owner, int width, int height)
    : width(width),
      height(height),
      composition(std::move(owner)),
      pixmap(xcb_generate_id(composition->screen().connection())),
      picture(xcb_generate_id(composition->screen().connection())),
      _pixels(composition->screen(), sizeOf(composition->screen(), width, height)) {
    const auto& screen = composition->screen();
    xcb_create_pixmap(screen.connection(), screen.screen().root_depth, pixmap, screen.root(),
                      static_cast<std::uint16_t>(width), static_cast<std::uint16_t>(height));
    xcb_render_create_picture(screen.connection(), picture, pixmap, composition->screenFormat(), 0, nullptr);
}

Surface::~Surface() {
    auto* const connection = composition->screen().connection();
    xcb_render_free_picture(connection, picture);
    xcb_free_pixmap(connection, pixmap);
    xcb_shm_detach(connection, _pixels.segment);
    xcb_flush(connection);
}

const std::uint8_t* Surface::fetch(int x, int y, int width, int height) {
    auto* const connection = composition->screen().connection();
    const XcbReply<xcb_shm_get_image_reply_t> reply(xcb_shm_get_image_reply(
        connection,
        xcb_shm_get_image(connection, pixmap, static_cast<std::int16_t>(x), static_cast<std::int16_t>(y),
                          static_cast<std::uint16_t>(width), static_cast<std::uint16_t>(height), ~0U,
                          XCB_IMAGE_FORMAT_Z_PIXMAP, _pixels.segment, 0),
        nullptr));
    return reply ? static_cast<const std::uint8_t*>(_pixels.address()) : nullptr;
}

} // namespace platform

#include "platform/desktop/WindowTree.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <utility>

#include "platform/desktop/ForeignWindows.h"

namespace platform {
namespace {

// The highest number of levels between a frame and the program's window.
constexpr int deepestFrame = 3;

std::vector<xcb_window_t> childrenOf(const Screen& screen, xcb_window_t window) {
    const XcbReply<xcb_query_tree_reply_t> tree(
        xcb_query_tree_reply(screen.connection(), xcb_query_tree(screen.connection(), window), nullptr));
    if (!tree) return {};
    const auto* const children = xcb_query_tree_children(tree.get());
    return {children, children + xcb_query_tree_children_length(tree.get())};
}

} // namespace

WindowTree::WindowTree(const Screen& screen) : _screen(screen) {
    const std::uint32_t events = XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY;
    xcb_change_window_attributes(screen.connection(), screen.root(), XCB_CW_EVENT_MASK, &events);
}

const std::vector<DesktopWindow>& WindowTree::look() {
    auto* const connection = _screen.connection();
    // With this answer, all events until now have arrived.
    XcbReply<xcb_get_input_focus_reply_t>(
        xcb_get_input_focus_reply(connection, xcb_get_input_focus(connection), nullptr));
    while (const XcbReply<xcb_generic_event_t> event{xcb_poll_for_event(connection)}) note(*event);
    if (!_isCurrent) read();
    return _windows;
}

const DesktopWindow* WindowTree::find(xcb_window_t window) const {
    const auto found = std::find_if(_windows.begin(), _windows.end(), [&](const DesktopWindow& candidate) {
        return candidate.window == window && candidate.isShown;
    });
    return found == _windows.end() ? nullptr : &*found;
}

void WindowTree::leavePlace(xcb_window_t frame) {
    const auto known = std::find_if(_windows.begin(), _windows.end(),
                                    [&](const auto& window) { return window.frame == frame; });
    constexpr LONG far = std::numeric_limits<std::int16_t>::max();
    // A window that has opened and closed meanwhile can have been anywhere.
    const RECT place = known == _windows.end() ? RECT{-far, -far, far, far} : known->area;
    auto& all = _leftPlaces;
    all = {std::min(all.left, place.left), std::min(all.top, place.top), std::max(all.right, place.right),
           std::max(all.bottom, place.bottom)};
}

void WindowTree::note(const xcb_generic_event_t& event) {
    switch (event.response_type & 0x7F) {
        case 0:
            // The answer to a question about a closed window.
            return;
        case XCB_MAP_NOTIFY: {
            const auto window = reinterpret_cast<const xcb_map_notify_event_t&>(event).window;
            _paintings[window] = _openings[window] = ++_lastPainting;
            _identities.erase(window);
            break;
        }
        case XCB_UNMAP_NOTIFY:
            leavePlace(reinterpret_cast<const xcb_unmap_notify_event_t&>(event).window);
            break;
        case XCB_CONFIGURE_NOTIFY: {
            const auto& change = reinterpret_cast<const xcb_configure_notify_event_t&>(event);
            leavePlace(change.window);
            const auto known = std::find_if(_windows.begin(), _windows.end(), [&](const auto& candidate) {
                return candidate.frame == change.window;
            });
            if (known == _windows.end()) break;
            auto& area = known->area;
            const int width = change.width + 2 * change.border_width,
                      height = change.height + 2 * change.border_width;
            if (area.right - area.left != width || area.bottom - area.top != height) {
                _paintings[change.window] = ++_lastPainting;
            }
            area = {change.x, change.y, change.x + width, change.y + height};
            break;
        }
        case XCB_DESTROY_NOTIFY: {
            const auto window = reinterpret_cast<const xcb_destroy_notify_event_t&>(event).window;
            _identities.erase(window);
            _paintings.erase(window);
            _openings.erase(window);
            break;
        }
        case XCB_REPARENT_NOTIFY:
            // The window has got a frame, or has lost it.
            _identities.erase(reinterpret_cast<const xcb_reparent_notify_event_t&>(event).parent);
            break;
        default:
            break;
    }
    _isCurrent = false;
}

void WindowTree::read() {
    auto* const connection = _screen.connection();
    const auto frames = childrenOf(_screen, _screen.root());
    struct Questions {
        xcb_get_window_attributes_cookie_t attributes;
        xcb_get_geometry_cookie_t place;
    };
    std::vector<Questions> questions;
    questions.reserve(frames.size());
    for (const auto frame : frames) {
        questions.push_back(
            {xcb_get_window_attributes(connection, frame), xcb_get_geometry(connection, frame)});
    }
    _windows.clear();
    for (std::size_t i = 0; i < frames.size(); ++i) {
        const XcbReply<xcb_get_window_attributes_reply_t> attributes(
            xcb_get_window_attributes_reply(connection, questions[i].attributes, nullptr));
        const XcbReply<xcb_get_geometry_reply_t> place(
            xcb_get_geometry_reply(connection, questions[i].place, nullptr));
        // A window without pixels only catches mouse events.
        if (!attributes || !place || attributes->_class == XCB_WINDOW_CLASS_INPUT_ONLY) continue;
        const auto frame = frames[i];
        const auto [identity, isNew] = _identities.try_emplace(frame);
        if (isNew) identity->second = identify(_screen, frame);
        const auto& [window, className, owner] = identity->second;
        const int border = 2 * place->border_width;
        _windows.push_back(
            {frame,
             window,
             className,
             owner,
             attributes->map_state == XCB_MAP_STATE_VIEWABLE,
             frame == window && attributes->override_redirect,
             {place->x, place->y, place->x + place->width + border, place->y + place->height + border},
             place->border_width,
             attributes->visual,
             _paintings[frame],
             _openings[frame]});
    }
    _isCurrent = true;
}

// The program's window is the one that names its program. Menus and tooltips have no name.
WindowTree::Identity WindowTree::identify(const Screen& screen, xcb_window_t frame) {
    const auto ownerOf = [&](xcb_window_t window) {
        const auto owner = propertyOf(screen, window, XCB_ATOM_WM_TRANSIENT_FOR);
        xcb_window_t number = XCB_NONE;
        if (owner.size() == sizeof number) std::memcpy(&number, owner.data(), sizeof number);
        return number;
    };
    std::vector<xcb_window_t> level = {frame};
    for (int depth = 0; depth < deepestFrame && !level.empty(); ++depth) {
        std::vector<xcb_window_t> next;
        for (const auto window : level) {
            // The property has two texts, each with a final zero. The first one is the name of the program's
            // file.
            const auto names = propertyOf(screen, window, XCB_ATOM_WM_CLASS);
            if (!names.empty()) {
                const auto name = names.find('\0') + 1;
                return {window, names.substr(name, names.find('\0', name) - name), ownerOf(window)};
            }
            const auto children = childrenOf(screen, window);
            next.insert(next.end(), children.begin(), children.end());
        }
        level = std::move(next);
    }
    return {frame, {}, ownerOf(frame)};
}

} // namespace platform

#include "platform/desktop/ForeignWindows.h"

#include <xcb/res.h>

#include <algorithm>
#include <cstring>
#include <mutex>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "platform/desktop/Desktop.h"
#include "platform/desktop/Overlay.h"
#include "platform/desktop/Screen.h"
#include "platform/desktop/WindowTree.h"
#include "platform/system/Errors.h"
#include "processthreadsapi.h"
#include "text/Text.h"
#include "winerror.h"
#include "wingdi.h"

using namespace platform;

namespace {

// Returns null when there is no screen.
const Screen* findScreen() try { return &ownScreen(); } catch (const std::runtime_error&) {
    return nullptr;
}

// Reads a property with window or atom numbers. Both have 32 bits.
std::vector<std::uint32_t> numbersOf(const Screen& screen, xcb_window_t window, xcb_atom_t name) {
    const auto data = propertyOf(screen, window, name);
    std::vector<std::uint32_t> numbers(data.size() / sizeof(std::uint32_t));
    std::copy_n(data.data(), numbers.size() * sizeof(std::uint32_t), reinterpret_cast<char*>(numbers.data()));
    return numbers;
}

std::vector<xcb_window_t> windowsOf(const Screen& screen, xcb_atom_t list) {
    return numbersOf(screen, screen.root(), list);
}

// Without a window manager there is no list of windows, so take all visible ones.
std::vector<xcb_window_t> windowsOnScreen(const Screen& screen) {
    auto* const connection = screen.connection();
    const XcbReply<xcb_query_tree_reply_t> tree(
        xcb_query_tree_reply(connection, xcb_query_tree(connection, screen.root()), nullptr));
    std::vector<xcb_window_t> windows;
    if (!tree) return windows;
    const auto* const children = xcb_query_tree_children(tree.get());
    std::copy_if(
        children, children + xcb_query_tree_children_length(tree.get()), std::back_inserter(windows),
        [&](xcb_window_t window) {
            const XcbReply<xcb_get_window_attributes_reply_t> attributes(xcb_get_window_attributes_reply(
                connection, xcb_get_window_attributes(connection, window), nullptr));
            return attributes && attributes->map_state == XCB_MAP_STATE_VIEWABLE;
        });
    return windows;
}

// The frame that the window manager has put around a window. 0 when the window is gone.
xcb_window_t frameOf(const Screen& screen, xcb_window_t window) {
    while (window) {
        const XcbReply<xcb_query_tree_reply_t> tree(
            xcb_query_tree_reply(screen.connection(), xcb_query_tree(screen.connection(), window), nullptr));
        if (!tree) return 0;
        if (tree->parent == screen.root()) break;
        window = tree->parent;
    }
    return window;
}

bool isUnmanaged(const Screen& screen, xcb_window_t window) {
    const XcbReply<xcb_get_window_attributes_reply_t> attributes(xcb_get_window_attributes_reply(
        screen.connection(), xcb_get_window_attributes(screen.connection(), window), nullptr));
    return attributes && attributes->override_redirect;
}

// The window that has taken the keyboard without the window manager's knowledge, or 0. When no program has
// the keyboard, a window of the window manager has it. That one has no class.
xcb_window_t unmanagedWithKeyboard(const Screen& screen) {
    auto* const connection = screen.connection();
    const XcbReply<xcb_get_input_focus_reply_t> input(
        xcb_get_input_focus_reply(connection, xcb_get_input_focus(connection), nullptr));
    if (!input || !isUnmanaged(screen, input->focus)) return 0;
    return propertyOf(screen, input->focus, XCB_ATOM_WM_CLASS).empty() ? 0 : input->focus;
}

bool isFullScreen(const Screen& screen, xcb_window_t window) {
    const auto states = numbersOf(screen, window, screen.findAtom("_NET_WM_STATE"));
    return std::count(states.begin(), states.end(), screen.findAtom("_NET_WM_STATE_FULLSCREEN")) > 0;
}

int handOut(std::string_view text, LPWSTR buffer, int size) {
    if (size <= 0) return 0;
    const auto wide = text::toWide(text);
    const auto length = wide.copy(buffer, static_cast<std::size_t>(size) - 1);
    buffer[length] = L'\0';
    return static_cast<int>(length);
}

} // namespace

std::string platform::propertyOf(const Screen& screen, xcb_window_t window, xcb_atom_t name) {
    constexpr std::uint32_t longest = 1 << 16;
    if (name == XCB_ATOM_NONE) return {};
    const XcbReply<xcb_get_property_reply_t> property(xcb_get_property_reply(
        screen.connection(),
        xcb_get_property(screen.connection(), 0, window, name, XCB_GET_PROPERTY_TYPE_ANY, 0, longest),
        nullptr));
    if (!property) return {};
    return {static_cast<const char*>(xcb_get_property_value(property.get())),
            static_cast<std::size_t>(xcb_get_property_value_length(property.get()))};
}

DWORD platform::processOf(const Screen& screen, xcb_window_t window) {
    if (!screen.hasExtension(xcb_res_id)) return 0;
    auto* const connection = screen.connection();
    XcbReply<xcb_res_query_version_reply_t>(
        xcb_res_query_version_reply(connection, xcb_res_query_version(connection, 1, 2), nullptr));
    const xcb_res_client_id_spec_t about{window, XCB_RES_CLIENT_ID_MASK_LOCAL_CLIENT_PID};
    const XcbReply<xcb_res_query_client_ids_reply_t> reply(
        xcb_res_query_client_ids_reply(connection, xcb_res_query_client_ids(connection, 1, &about), nullptr));
    if (!reply) return 0;
    const auto ids = xcb_res_query_client_ids_ids_iterator(reply.get());
    if (ids.rem == 0 || xcb_res_client_id_value_value_length(ids.data) < 1) return 0;
    return *xcb_res_client_id_value_value(ids.data);
}

xcb_window_t platform::xWindowOf(HWND handle) {
    const auto number = reinterpret_cast<ULONG_PTR>(handle);
    return (number & foreignWindow) || !IsWindow(handle) ? static_cast<xcb_window_t>(number)
                                                         : findOverlay(handle);
}

// Raises a window without telling the window manager, which would put it above menus. But the window manager
// restores its own order at the next click, and that click would go to a full-screen window with the
// keyboard. So the raised window is also marked as belonging to that window.
bool platform::bringToTop(HWND handle) {
    const auto* const screen = findScreen();
    const auto window = screen ? xWindowOf(handle) : 0;
    const auto frame = window ? frameOf(*screen, window) : 0;
    if (!frame) return succeeded(ERROR_INVALID_WINDOW_HANDLE);
    auto* const connection = screen->connection();
    const auto active = toForeignWindow(GetForegroundWindow());
    if (active != window && isFullScreen(*screen, active)) {
        xcb_change_property(connection, XCB_PROP_MODE_REPLACE, window, XCB_ATOM_WM_TRANSIENT_FOR,
                            XCB_ATOM_WINDOW, 32, 1, &active);
    }
    const std::uint32_t wasUnmanaged = isUnmanaged(*screen, frame), yes = 1;
    const std::uint32_t above = XCB_STACK_MODE_ABOVE;
    xcb_change_window_attributes(connection, frame, XCB_CW_OVERRIDE_REDIRECT, &yes);
    xcb_configure_window(connection, frame, XCB_CONFIG_WINDOW_STACK_MODE, &above);
    xcb_change_window_attributes(connection, frame, XCB_CW_OVERRIDE_REDIRECT, &wasUnmanaged);
    xcb_flush(connection);
    return true;
}

HWND GetForegroundWindow() {
    const auto* const screen = findScreen();
    if (!screen) return nullptr;
    if (const auto window = unmanagedWithKeyboard(*screen)) return toHandle(window);
    const auto active = windowsOf(*screen, screen->findAtom("_NET_ACTIVE_WINDOW"));
    return active.empty() || active.front() == XCB_NONE ? nullptr : toHandle(active.front());
}

BOOL SetForegroundWindow(HWND handle) {
    const auto* const screen = findScreen();
    const auto window = screen ? xWindowOf(handle) : 0;
    if (!window) return FALSE;
    auto* const connection = screen->connection();
    xcb_client_message_event_t wish{};
    wish.response_type = XCB_CLIENT_MESSAGE;
    wish.format = 32;
    wish.window = window;
    wish.type = screen->findAtom("_NET_ACTIVE_WINDOW");
    // The value for a user's own request. Window managers ignore a program's.
    wish.data.data32[0] = 2;
    xcb_send_event(connection, 0, screen->root(),
                   XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT,
                   reinterpret_cast<const char*>(&wish));
    // Wait until the X server has handled the request, before the caller goes on.
    XcbReply<xcb_get_input_focus_reply_t>(
        xcb_get_input_focus_reply(connection, xcb_get_input_focus(connection), nullptr));
    return TRUE;
}

void SwitchToThisWindow(HWND handle, BOOL) {
    // The window no longer belongs to the other program's window, only to those of its own program.
    if (const auto* const screen = findScreen()) {
        const auto window = xWindowOf(handle);
        const auto owner = numbersOf(*screen, window, XCB_ATOM_WM_TRANSIENT_FOR);
        if (!owner.empty() && processOf(*screen, owner.front()) != processOf(*screen, window))
            xcb_delete_property(screen->connection(), window, XCB_ATOM_WM_TRANSIENT_FOR);
    }
    SetForegroundWindow(handle);
}

HWND GetShellWindow() {
    const auto* const screen = findScreen();
    if (!screen) return nullptr;
    const auto type = screen->findAtom("_NET_WM_WINDOW_TYPE");
    const auto desktop = screen->findAtom("_NET_WM_WINDOW_TYPE_DESKTOP");
    for (const auto window : windowsOf(*screen, screen->findAtom("_NET_CLIENT_LIST"))) {
        xcb_atom_t first = XCB_ATOM_NONE;
        const auto types = propertyOf(*screen, window, type);
        std::memcpy(&first, types.data(), std::min(types.size(), sizeof(first)));
        if (first != XCB_ATOM_NONE && first == desktop) return toHandle(window);
    }
    return nullptr;
}

DWORD GetWindowThreadProcessId(HWND handle, DWORD* processId) {
    const auto number = reinterpret_cast<ULONG_PTR>(handle);
    if ((number & foreignWindow) == 0) {
        const std::lock_guard lock(desktop().mutex);
        const auto window = desktop().windows.find(handle);
        if (window == desktop().windows.end()) return succeeded(ERROR_INVALID_WINDOW_HANDLE);
        *processId = GetCurrentProcessId();
        return window->second.thread;
    }

    const auto* const screen = findScreen();
    const DWORD process = screen ? processOf(*screen, toForeignWindow(handle)) : 0;
    if (!process) return succeeded(ERROR_INVALID_WINDOW_HANDLE);
    *processId = process;
    // The X server does not know threads.
    return process;
}

BOOL EnumWindows(WNDENUMPROC visit, LPARAM parameter) {
    const auto* const screen = findScreen();
    if (!screen) return TRUE;
    const auto list = screen->findAtom("_NET_CLIENT_LIST");
    for (const auto window : list == XCB_ATOM_NONE ? windowsOnScreen(*screen) : windowsOf(*screen, list)) {
        if (!visit(toHandle(window), parameter)) return FALSE;
    }
    return TRUE;
}

// A minimised window counts as visible. Without a window manager, only visible ones are listed.
BOOL IsWindowVisible(HWND handle) {
    constexpr std::uint32_t withdrawn = 0;
    const auto* const screen = findScreen();
    if (!screen) return FALSE;
    const auto state = numbersOf(*screen, toForeignWindow(handle), screen->findAtom("WM_STATE"));
    return state.empty() || state.front() != withdrawn;
}

HWND GetParent(HWND handle) {
    const auto* const screen = findScreen();
    if (!screen) return nullptr;
    const auto owner = numbersOf(*screen, toForeignWindow(handle), XCB_ATOM_WM_TRANSIENT_FOR);
    const bool isOwned = !owner.empty() && owner.front() != XCB_NONE && owner.front() != screen->root();
    return isOwned ? toHandle(owner.front()) : nullptr;
}

int GetWindowTextW(HWND handle, LPWSTR text, int size) {
    const auto* const screen = findScreen();
    if (!screen) return 0;
    const auto window = toForeignWindow(handle);
    const auto title = propertyOf(*screen, window, screen->findAtom("_NET_WM_NAME"));
    return handOut(title.empty() ? propertyOf(*screen, window, XCB_ATOM_WM_NAME) : title, text, size);
}

int GetClassNameW(HWND handle, LPWSTR name, int size) {
    const auto* const screen = findScreen();
    if (!screen) return 0;
    // The property has two texts, each with a final zero.
    auto names = propertyOf(*screen, toForeignWindow(handle), XCB_ATOM_WM_CLASS);
    if (!names.empty() && names.back() == '\0') names.pop_back();
    std::replace(names.begin(), names.end(), '\0', '.');
    return handOut(names, name, size);
}

BOOL GetWindowRect(HWND handle, RECT* area) {
    const auto* const screen = findScreen();
    const auto window = screen ? frameOf(*screen, xWindowOf(handle)) : 0;
    if (!window) return succeeded(ERROR_INVALID_WINDOW_HANDLE);
    const XcbReply<xcb_get_geometry_reply_t> reply(xcb_get_geometry_reply(
        screen->connection(), xcb_get_geometry(screen->connection(), window), nullptr));
    if (!reply) return succeeded(ERROR_INVALID_WINDOW_HANDLE);
    const int border = 2 * reply->border_width;
    *area = {reply->x, reply->y, reply->x + reply->width + border, reply->y + reply->height + border};
    return TRUE;
}

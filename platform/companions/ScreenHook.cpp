// A module that the client loads to learn of changes on the screen and of the pointer.
//
// The changes come from the X server. Other processes are not touched. Each change is reported as the area of
// its window, or as the whole screen when it is in no window.

#include <pixman.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>
#include <xcb/damage.h>
#include <xcb/shape.h>
#include <xcb/xfixes.h>
#include <xcb/xinput.h>

#include <atomic>
#include <memory>
#include <mutex>
#include <set>
#include <stdexcept>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "platform/desktop/ForeignWindows.h"
#include "platform/desktop/Screen.h"

using platform::XcbReply;

namespace {

// A video changes the screen a thousand times a second. It is reported sixty times.
constexpr int restMs = 16;
// Programs can move the pointer without an event.
constexpr int lookMs = 300;

class Region {
public:
    // The areas, moved by x and y.
    Region(const xcb_rectangle_t* areas, int count, int x = 0, int y = 0) {
        pixman_region32_init(&_region);
        for (const auto* area = areas; area != areas + count; ++area) {
            pixman_region32_union_rect(&_region, &_region, x + area->x, y + area->y, area->width,
                                       area->height);
        }
    }
    Region(Region&& other) noexcept : Region(nullptr, 0) { std::swap(_region, other._region); }
    ~Region() { pixman_region32_fini(&_region); }

    void add(Region& other) { pixman_region32_union(&_region, &_region, &other._region); }
    // Returns false when the regions have nothing in common.
    bool takeOut(Region& other) {
        Region common(nullptr, 0);
        pixman_region32_intersect(&common._region, &_region, &other._region);
        if (common.isEmpty()) return false;
        pixman_region32_subtract(&_region, &_region, &other._region);
        return true;
    }
    bool isEmpty() { return !pixman_region32_not_empty(&_region); }

private:
    pixman_region32_t _region;
};

class Watch {
public:
    // Throws std::runtime_error when the X server does not report changes.
    explicit Watch(const std::string& company);
    ~Watch();

    void setWindow(HWND window) {
        const std::lock_guard lock(_mutex);
        _window = window;
    }
    void setProcedure(WNDPROC procedure) {
        const std::lock_guard lock(_mutex);
        _procedure = procedure;
    }
    void setDeferral(bool isEnabled) { _isDeferred = isEnabled; }

private:
    struct TopWindow {
        xcb_window_t id;
        // The visible part. A window that marks the edge of the screen is a thin frame.
        Region shape;
    };

    void watchPointer() const;
    void run();
    bool readEvents();
    void tellChanges();
    void tellPosition();
    void findWindows();
    void addRearranged(Region& changed);
    void tell(UINT message, WPARAM wParam, LPARAM lParam);

    const platform::Screen _screen;
    const UINT _windowChanged, _allChanged, _ended, _shapeChanged, _moved;
    int _stop = -1;
    std::atomic<bool> _isDeferred = true;

    // Only the thread uses the members below.
    std::uint8_t _damageEvent = 0;
    std::uint8_t _fixesEvent = 0;
    xcb_damage_damage_t _damage = 0;
    xcb_xfixes_region_t _region = 0;
    bool _hasChanged = true;
    // The number of the pointer's new shape, or 0.
    std::uint32_t _shape = 0;
    std::int16_t _x = 0, _y = 0;
    // Also true when the pointer has moved and come back: the client may have read its position in between.
    bool _hasMoved = false;
    // From the topmost to the lowest.
    std::vector<TopWindow> _windows;
    bool _areWindowsKnown = false;
    // Windows that have opened, closed or moved since. While the X server keeps pictures of single windows,
    // it does not report this as damage.
    std::set<xcb_window_t> _rearranged;

    // Protects the members below.
    std::mutex _mutex;
    HWND _window = nullptr;
    WNDPROC _procedure = nullptr;

    std::thread _thread;
};

UINT messageOf(const std::string& company, const char* name) {
    return RegisterWindowMessageA((company + name).c_str());
}

Watch::Watch(const std::string& company)
    : _windowChanged(messageOf(company, ".Hook.Rect.Hwnd")),
      _allChanged(messageOf(company, ".Hook.Fullscreen")),
      _ended(messageOf(company, ".Hook.Destroy")),
      _shapeChanged(messageOf(company, ".Hook.Mouse")),
      _moved(messageOf(company, ".Hook.MouseMove")) {
    auto* const connection = _screen.connection();
    for (auto* const extension : {&xcb_damage_id, &xcb_xfixes_id, &xcb_shape_id}) {
        if (!_screen.hasExtension(*extension)) throw std::runtime_error("the screen does not tell enough");
    }
    _damageEvent = xcb_get_extension_data(connection, &xcb_damage_id)->first_event;
    _fixesEvent = xcb_get_extension_data(connection, &xcb_xfixes_id)->first_event;
    // Each extension must first be told the version to use.
    XcbReply<xcb_xfixes_query_version_reply_t>(
        xcb_xfixes_query_version_reply(connection, xcb_xfixes_query_version(connection, 4, 0), nullptr));
    XcbReply<xcb_damage_query_version_reply_t>(
        xcb_damage_query_version_reply(connection, xcb_damage_query_version(connection, 1, 1), nullptr));

    const std::uint32_t events = XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY;
    xcb_change_window_attributes(connection, _screen.root(), XCB_CW_EVENT_MASK, &events);
    xcb_xfixes_select_cursor_input(connection, _screen.root(), XCB_XFIXES_CURSOR_NOTIFY_MASK_DISPLAY_CURSOR);
    watchPointer();
    _region = xcb_generate_id(connection);
    xcb_xfixes_create_region(connection, _region, 0, nullptr);
    _damage = xcb_generate_id(connection);
    xcb_damage_create(connection, _damage, _screen.root(), XCB_DAMAGE_REPORT_LEVEL_NON_EMPTY);
    _stop = eventfd(0, EFD_CLOEXEC);
    _thread = std::thread([this] { run(); });
}

Watch::~Watch() {
    eventfd_write(_stop, 1);
    _thread.join();
    close(_stop);
}

void Watch::watchPointer() const {
    if (!_screen.hasExtension(xcb_input_id)) return;
    auto* const connection = _screen.connection();
    XcbReply<xcb_input_xi_query_version_reply_t>(
        xcb_input_xi_query_version_reply(connection, xcb_input_xi_query_version(connection, 2, 2), nullptr));
    const struct {
        xcb_input_event_mask_t head;
        std::uint32_t mask;
    } wanted{{XCB_INPUT_DEVICE_ALL_MASTER, 1}, XCB_INPUT_XI_EVENT_MASK_RAW_MOTION};
    xcb_input_xi_select_events(connection, _screen.root(), 1, &wanted.head);
}

void Watch::run() {
    pollfd sources[] = {{_stop, POLLIN, 0}, {xcb_get_file_descriptor(_screen.connection()), POLLIN, 0}};
    while (_screen.isAlive()) {
        const bool isNews = readEvents();
        if (std::exchange(_hasChanged, false)) tellChanges();
        if (const auto shape = std::exchange(_shape, 0)) tell(_shapeChanged, shape, 0);
        tellPosition();
        // The answers may have brought new events. Handle these before waiting again.
        poll(sources, isNews ? 1 : 2, !isNews ? lookMs : _isDeferred ? restMs : 0);
        if (sources[0].revents) return;
    }
    tell(_ended, 0, 0);
}

bool Watch::readEvents() {
    bool isNews = false;
    while (const XcbReply<xcb_generic_event_t> event{xcb_poll_for_event(_screen.connection())}) {
        isNews = true;
        const std::uint8_t type = event->response_type & 0x7F;
        if (type == _damageEvent + XCB_DAMAGE_NOTIFY) {
            _hasChanged = true;
        } else if (type == _fixesEvent + XCB_XFIXES_CURSOR_NOTIFY) {
            _shape = reinterpret_cast<const xcb_xfixes_cursor_notify_event_t&>(*event).cursor_serial;
        } else if (type == XCB_GE_GENERIC) {
            _hasMoved = true;
        } else {
            // All these events have the window in the same member.
            _rearranged.insert(reinterpret_cast<const xcb_configure_notify_event_t&>(*event).window);
            _areWindowsKnown = false;
            _hasChanged = true;
        }
    }
    return isNews;
}

void Watch::tellChanges() {
    auto* const connection = _screen.connection();
    xcb_damage_subtract(connection, _damage, XCB_NONE, _region);
    const XcbReply<xcb_xfixes_fetch_region_reply_t> reply(
        xcb_xfixes_fetch_region_reply(connection, xcb_xfixes_fetch_region(connection, _region), nullptr));
    if (!reply) return;
    Region changed(xcb_xfixes_fetch_region_rectangles(reply.get()),
                   xcb_xfixes_fetch_region_rectangles_length(reply.get()));
    if (!std::exchange(_areWindowsKnown, true)) {
        addRearranged(changed);
        findWindows();
        addRearranged(changed);
        _rearranged.clear();
    }
    for (auto& [id, shape] : _windows) {
        if (changed.isEmpty()) return;
        if (changed.takeOut(shape)) {
            tell(_windowChanged, 0, reinterpret_cast<LPARAM>(platform::toHandle(id)));
        }
    }
    // Also reports the former place of a window that has moved or closed.
    if (!changed.isEmpty()) tell(_allChanged, 0, 0);
}

void Watch::tellPosition() {
    auto* const connection = _screen.connection();
    const XcbReply<xcb_query_pointer_reply_t> pointer(
        xcb_query_pointer_reply(connection, xcb_query_pointer(connection, _screen.root()), nullptr));
    const bool hasMoved = std::exchange(_hasMoved, false);
    if (!pointer || (!hasMoved && pointer->root_x == _x && pointer->root_y == _y)) return;
    _x = pointer->root_x;
    _y = pointer->root_y;
    tell(_moved, 0,
         static_cast<std::uint16_t>(_x) | static_cast<LPARAM>(static_cast<std::uint16_t>(_y)) << 16);
}

void Watch::findWindows() {
    _windows.clear();
    auto* const connection = _screen.connection();
    const XcbReply<xcb_query_tree_reply_t> tree(
        xcb_query_tree_reply(connection, xcb_query_tree(connection, _screen.root()), nullptr));
    if (!tree) return;
    // Ask all questions before reading the first answer: this saves time.
    struct Question {
        xcb_window_t id;
        xcb_get_window_attributes_cookie_t attributes;
        xcb_get_geometry_cookie_t geometry;
        xcb_shape_get_rectangles_cookie_t shape;
    };
    std::vector<Question> questions;
    const auto* const children = xcb_query_tree_children(tree.get());
    for (int i = xcb_query_tree_children_length(tree.get()); i-- > 0;) {
        const auto id = children[i];
        questions.push_back({id, xcb_get_window_attributes(connection, id), xcb_get_geometry(connection, id),
                             xcb_shape_get_rectangles(connection, id, XCB_SHAPE_SK_BOUNDING)});
    }
    for (const auto& question : questions) {
        const XcbReply<xcb_get_window_attributes_reply_t> attributes(
            xcb_get_window_attributes_reply(connection, question.attributes, nullptr));
        const XcbReply<xcb_get_geometry_reply_t> geometry(
            xcb_get_geometry_reply(connection, question.geometry, nullptr));
        const XcbReply<xcb_shape_get_rectangles_reply_t> shape(
            xcb_shape_get_rectangles_reply(connection, question.shape, nullptr));
        if (!attributes || !geometry || !shape || attributes->map_state != XCB_MAP_STATE_VIEWABLE ||
            attributes->_class == XCB_WINDOW_CLASS_INPUT_ONLY) {
            continue;
        }
        const int border = geometry->border_width;
        _windows.push_back({question.id, Region(xcb_shape_get_rectangles_rectangles(shape.get()),
                                                xcb_shape_get_rectangles_rectangles_length(shape.get()),
                                                geometry->x + border, geometry->y + border)});
    }
}

void Watch::addRearranged(Region& changed) {
    for (auto& [id, shape] : _windows) {
        if (_rearranged.count(id) > 0) changed.add(shape);
    }
}

void Watch::tell(UINT message, WPARAM wParam, LPARAM lParam) {
    std::unique_lock lock(_mutex);
    const auto window = _window;
    const auto procedure = _procedure;
    lock.unlock();
    if (window && procedure) procedure(window, message, wParam, lParam);
}

std::string company;
std::unique_ptr<Watch> watch;

} // namespace

extern "C" {

[[gnu::visibility("default")]] BOOL Init(LPCWSTR, LPCSTR name, LPCWSTR) {
    company = name;
    return TRUE;
}

[[gnu::visibility("default")]] BOOL SetHook() {
    try {
        watch = std::make_unique<Watch>(company);
        return TRUE;
    } catch (const std::runtime_error&) {
        return FALSE;
    }
}

[[gnu::visibility("default")]] void UnHook() {
    watch = nullptr;
}

[[gnu::visibility("default")]] BOOL SetHwnd(HWND window) {
    if (watch) watch->setWindow(window);
    return watch != nullptr;
}

// The module calls the procedure on its own thread until UnHook returns.
[[gnu::visibility("default")]] void SetHookCallback(WNDPROC procedure) {
    if (watch) watch->setProcedure(procedure);
}

// Whether changes may be collected for a moment.
[[gnu::visibility("default")]] void SetWmHookDeferralEnabled(BOOL isEnabled) {
    if (watch) watch->setDeferral(isEnabled);
}
}

#include <map>
#include <memory>
#include <mutex>
#include <stdexcept>

#include "platform/desktop/ScreenEvents.h"
#include "platform/system/Errors.h"
#include "winerror.h"
#include "winuser.h"

namespace {

constexpr char windowClass[] = "WinEventHook";

class EventHook {
public:
    EventHook(DWORD event, WINEVENTPROC procedure) : _event(event), _procedure(procedure) {
        WNDCLASSA type{};
        type.lpfnWndProc = windowProc;
        type.lpszClassName = windowClass;
        RegisterClassA(&type);
        _window =
            CreateWindowExA(0, windowClass, windowClass, 0, 0, 0, 0, 0, nullptr, nullptr, nullptr, nullptr);
        SetWindowLongPtrW(_window, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(this));

        const std::uint32_t wanted = event == EVENT_SYSTEM_FOREGROUND ? XCB_EVENT_MASK_PROPERTY_CHANGE
                                                                      : XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY;
        xcb_change_window_attributes(_events.screen().connection(), _events.screen().root(),
                                     XCB_CW_EVENT_MASK, &wanted);
        _events.start([this](const auto& event) { onEvent(event); });
    }

    ~EventHook() {
        SetWindowLongPtrW(_window, GWLP_USERDATA, 0);
        DestroyWindow(_window);
    }

private:
    // Runs on the thread of the events. The thread of the hook receives the message.
    void onEvent(const xcb_generic_event_t& event) const {
        const auto type = event.response_type & 0x7f;
        // The X server also sends this event when a window only moves.
        if (type == XCB_MAP_NOTIFY || type == XCB_CONFIGURE_NOTIFY || isAttention(event))
            PostMessageW(_window, WM_USER, 0, 0);
    }

    bool isAttention(const xcb_generic_event_t& event) const {
        return (event.response_type & 0x7f) == XCB_PROPERTY_NOTIFY &&
               reinterpret_cast<const xcb_property_notify_event_t&>(event).atom ==
                   _events.screen().findAtom("_NET_ACTIVE_WINDOW");
    }

    static LRESULT windowProc(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        const auto* const hook = reinterpret_cast<const EventHook*>(GetWindowLongPtrW(window, GWLP_USERDATA));
        if (message != WM_USER || !hook) return DefWindowProcW(window, message, wParam, lParam);
        hook->_procedure(nullptr, hook->_event, nullptr, 0, 0, 0, 0);
        return 0;
    }

    const DWORD _event;
    const WINEVENTPROC _procedure;
    HWND _window = nullptr;
    // The last member, so it is destroyed first: its thread uses the others.
    platform::ScreenEvents _events;
};

std::mutex mutex;
std::map<HWINEVENTHOOK, std::unique_ptr<EventHook>> hooks;

} // namespace

HWINEVENTHOOK SetWinEventHook(DWORD first, DWORD last, HANDLE, WINEVENTPROC procedure, DWORD, DWORD, DWORD) {
    const auto event = first <= EVENT_SYSTEM_FOREGROUND ? EVENT_SYSTEM_FOREGROUND : EVENT_OBJECT_REORDER;
    if (first > event || last < event) return nullptr;
    try {
        auto hook = std::make_unique<EventHook>(event, procedure);
        const auto handle = reinterpret_cast<HWINEVENTHOOK>(hook.get());
        const std::lock_guard lock(mutex);
        hooks.emplace(handle, std::move(hook));
        return handle;
    } catch (const std::runtime_error&) {
        return nullptr;
    }
}

BOOL UnhookWinEvent(HWINEVENTHOOK handle) {
    const std::lock_guard lock(mutex);
    return hooks.erase(handle) > 0 || platform::succeeded(ERROR_INVALID_HANDLE);
}

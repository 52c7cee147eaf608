#include <algorithm>
#include <stdexcept>
#include <string>

#include "platform/desktop/Screen.h"
#include "platform/state/Database.h"
#include "platform/state/Registry.h"
#include "platform/state/Wallpaper.h"
#include "platform/system/Errors.h"
#include "platform/system/Identity.h"
#include "text/Text.h"
#include "winuser.h"

namespace {

using namespace platform;

constexpr auto desktopKey = L"Control Panel\\Desktop";

// A number among the user's settings.
struct Parameter {
    UINT read;
    UINT write;
    const wchar_t* name;
    DWORD initial = 1;
    // The call passes the new value in the argument for a size.
    bool isInSize = false;
};
constexpr Parameter parameters[] = {
    {38, 37, L"DragFullWindows", 1, true},
    {74, 75, L"FontSmoothing", 1, true},
    {0x1002, 0x1003, L"MenuAnimation"},
    {0x1004, 0x1005, L"ComboBoxAnimation"},
    {0x1006, 0x1007, L"ListBoxSmoothScrolling"},
    {0x1008, 0x1009, L"GradientCaptions"},
    {0x1012, 0x1013, L"MenuFade"},
    {0x1014, 0x1015, L"SelectionFade"},
    {0x1016, 0x1017, L"TooltipAnimation"},
    {0x1018, 0x1019, L"TooltipFade"},
    {0x101A, 0x101B, L"CursorShadow"},
    {0x1024, 0x1025, L"DropShadow"},
    {0x1026, 0x1027, L"BlockSendInputResets", 0, true},
};
constexpr auto animation = L"MinAnimate";
constexpr auto screenSaverTime = L"ScreenSaveTimeOut";

DWORD readNumber(const wchar_t* name, DWORD initial) {
    const auto key = registry::findKey(registry::userKey(threadIdentity().sid), desktopKey);
    const auto value = key ? registry::findValue(*key, name) : std::nullopt;
    DWORD number = initial;
    if (value && value->data.size() == sizeof number) {
        std::copy(value->data.begin(), value->data.end(), reinterpret_cast<BYTE*>(&number));
    }
    return number;
}

DWORD writeNumber(const wchar_t* name, DWORD number) {
    const auto key = registry::createKey(registry::userKey(threadIdentity().sid), desktopKey);
    const auto* const bytes = reinterpret_cast<const BYTE*>(&number);
    const bool isWritten =
        key && registry::setValue(key->id, {name, REG_DWORD, {bytes, bytes + sizeof number}});
    return isWritten ? ERROR_SUCCESS : ERROR_KEY_DELETED;
}

DWORD give(const std::wstring& path, LPWSTR buffer, UINT size) {
    if (path.size() >= size) return ERROR_INSUFFICIENT_BUFFER;
    *std::copy(path.begin(), path.end(), buffer) = L'\0';
    return ERROR_SUCCESS;
}

// The X server only stores the delay of the screen saver, and 0 means off. The user's own delay is kept
// separately.
DWORD screenSaver(bool isQuestion, UINT isWanted, void* value) try {
    const Screen screen;
    auto* const connection = screen.connection();
    const XcbReply<xcb_get_screen_saver_reply_t> now(
        xcb_get_screen_saver_reply(connection, xcb_get_screen_saver(connection), nullptr));
    if (!now) return ERROR_ACCESS_DENIED;
    if (isQuestion) {
        *static_cast<BOOL*>(value) = now->timeout > 0;
        return ERROR_SUCCESS;
    }
    if (isWanted == (now->timeout > 0)) return ERROR_SUCCESS;
    constexpr DWORD serversOwn = 0xFFFFFFFF;
    if (!isWanted) writeNumber(screenSaverTime, now->timeout);
    const auto time = isWanted ? readNumber(screenSaverTime, serversOwn) : 0;
    xcb_set_screen_saver(connection, static_cast<std::int16_t>(time),
                         static_cast<std::int16_t>(now->interval), now->prefer_blanking,
                         now->allow_exposures);
    xcb_flush(connection);
    // An answer proves that the request has arrived.
    XcbReply<xcb_get_screen_saver_reply_t>(
        xcb_get_screen_saver_reply(connection, xcb_get_screen_saver(connection), nullptr));
    return ERROR_SUCCESS;
} catch (const std::runtime_error&) {
    return ERROR_ACCESS_DENIED;
}

DWORD handle(UINT action, UINT size, void* value) {
    const auto session = processIdentity().session;
    switch (action) {
        case SPI_GETDESKWALLPAPER:
            return give(text::toWide(wallpaper(session)), static_cast<LPWSTR>(value), size);
        case SPI_SETDESKWALLPAPER: {
            const auto path = text::toUtf8(static_cast<LPCWSTR>(value));
            return setWallpaperForNow(session, path) ? ERROR_SUCCESS : ERROR_NO_SUCH_LOGON_SESSION;
        }
        case SPI_GETSCREENSAVEACTIVE:
        case SPI_SETSCREENSAVEACTIVE:
            return screenSaver(action == SPI_GETSCREENSAVEACTIVE, size, value);
        case SPI_GETANIMATION:
            static_cast<ANIMATIONINFO*>(value)->iMinAnimate = static_cast<int>(readNumber(animation, 1));
            return ERROR_SUCCESS;
        case SPI_SETANIMATION:
            return writeNumber(animation,
                               static_cast<DWORD>(static_cast<const ANIMATIONINFO*>(value)->iMinAnimate));
        default:
            break;
    }
    for (const auto& parameter : parameters) {
        if (action == parameter.read) {
            *static_cast<DWORD*>(value) = readNumber(parameter.name, parameter.initial);
            return ERROR_SUCCESS;
        }
        if (action == parameter.write) {
            const auto number = static_cast<DWORD>(reinterpret_cast<ULONG_PTR>(value));
            return writeNumber(parameter.name, parameter.isInSize ? size : number);
        }
    }
    return ERROR_INVALID_PARAMETER;
}

} // namespace

BOOL SystemParametersInfoW(UINT action, UINT size, void* value, UINT) {
    return succeeded(database::errorCodeOf([&] { return handle(action, size, value); }));
}

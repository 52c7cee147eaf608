#include <algorithm>
#include <string>

#include "platform/state/Database.h"
#include "platform/state/Wallpaper.h"
#include "platform/system/Errors.h"
#include "platform/system/Identity.h"
#include "text/Text.h"
#include "winuser.h"

namespace {

using namespace platform;

DWORD give(const std::wstring& path, LPWSTR buffer, UINT size) {
    if (path.size() >= size) return ERROR_INSUFFICIENT_BUFFER;
    *std::copy(path.begin(), path.end(), buffer) = L'\0';
    return ERROR_SUCCESS;
}

} // namespace

BOOL SystemParametersInfoW(UINT action, UINT size, void* value, UINT) {
    return succeeded(database::errorCodeOf([&]() -> DWORD {
        const auto session = processIdentity().session;
        if (action == SPI_GETDESKWALLPAPER)
            return give(text::toWide(wallpaper(session)), static_cast<LPWSTR>(value), size);
        if (action != SPI_SETDESKWALLPAPER) return ERROR_INVALID_PARAMETER;
        const auto path = text::toUtf8(static_cast<LPCWSTR>(value));
        return setWallpaperForNow(session, path) ? ERROR_SUCCESS : ERROR_NO_SUCH_LOGON_SESSION;
    }));
}

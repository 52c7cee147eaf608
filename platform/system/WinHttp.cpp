#include "winhttp.h"

#include <cwchar>

#include "platform/system/Errors.h"
#include "platform/system/Object.h"
#include "platform/system/ProxySettings.h"
#include "text/Text.h"
#include "winerror.h"

namespace {

struct Session final : platform::Object {};

LPWSTR copyOf(const std::string& text) {
    return text.empty() ? nullptr : wcsdup(text::toWide(text).c_str());
}

} // namespace

HINTERNET WinHttpOpen(LPCWSTR, DWORD, LPCWSTR, LPCWSTR, DWORD) {
    return platform::openHandle(std::make_shared<Session>());
}

BOOL WinHttpCloseHandle(HINTERNET session) {
    return platform::succeeded(platform::closeHandle(session) ? ERROR_SUCCESS : ERROR_INVALID_HANDLE);
}

BOOL WinHttpGetIEProxyConfigForCurrentUser(WINHTTP_CURRENT_USER_IE_PROXY_CONFIG* config) {
    const auto settings = platform::readProxySettings();
    *config = {FALSE, copyOf(settings.script), settings.enabled ? copyOf(settings.server) : nullptr,
               settings.enabled ? copyOf(settings.bypass) : nullptr};
    return TRUE;
}

BOOL WinHttpGetProxyForUrl(HINTERNET, LPCWSTR, WINHTTP_AUTOPROXY_OPTIONS*, WINHTTP_PROXY_INFO*) {
    return platform::succeeded(ERROR_WINHTTP_AUTODETECTION_FAILED);
}

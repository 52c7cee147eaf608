#include "system/Users.h"

#include <cwchar>

#include "common/ScopedHandle.h"
#include "common/logging/Logger.h"
#include "system/SessionProcesses.h"
#include "system/SessionQuery.h"
#include "system/Sessions.h"
#include "text/NameOf.h"
#include "text/Text.h"

namespace common::util {
namespace {

// The logon screen's program also shows the page that Ctrl+Alt+Del opens.
bool isLocked(DWORD session) {
    const auto info = wts::querySession<WTSINFOEXW>(session, WTSSessionInfoEx);
    OSVERSIONINFOW system{};
    system.dwOSVersionInfoSize = sizeof(system);
    const bool isWindows7 =
        GetVersionExW(&system) && system.dwMajorVersion == 6 && system.dwMinorVersion == 1;
    const auto unlocked = isWindows7 ? WTS_SESSIONSTATE_LOCK : WTS_SESSIONSTATE_UNLOCK;
    return !info || info->Data.WTSInfoExLevel1.SessionFlags != unlocked;
}

} // namespace

WindowStationState getConsoleLogonState() {
    DWORD session = 0;
    // The user of a remote desktop has no part in the console's logon screen.
    if (!ProcessIdToSessionId(GetCurrentProcessId(), &session) || !wts::IsRdpSession(session)) {
        session = WTSGetActiveConsoleSessionId();
        if (GetLastError() == ERROR_APP_WRONG_OS) {
            session = 0;
        } else if (session == wts::noSession) {
            return WindowStationState::None;
        }
    }
    if (wts::FindProcessInSession(session, L"LogonUI.exe") == wts::noProcess) return WindowStationState::None;
    if (wts::GetSessionDomainAndUserName(session).empty()) return WindowStationState::Logon;
    return isLocked(session) ? WindowStationState::Lock : WindowStationState::None;
}

const char* toString(WindowStationState state) {
    static constexpr const char* names[] = {"Unknown", "None", "Lock", "Logon"};
    return text::nameOf(state, names, "Undefined");
}

bool isUserAdmin(HANDLE token) {
    Logger logger("isUserAdmin");
    ScopedHandle checked;
    if (token) {
        logger.debug("Using provided token to determine if it has admin privileges");
        if (!DuplicateTokenEx(token, TOKEN_QUERY, nullptr, SecurityIdentification, TokenImpersonation,
                              checked.receive())) {
            logger.error("Cannot convert given token to impersonationToken with error code: %d",
                         GetLastError());
            return false;
        }
    } else {
        logger.debug("Token is nullptr, getting the admin privileges of this process.");
    }

    SID administrators{};
    DWORD size = sizeof(administrators);
    if (!CreateWellKnownSid(WinBuiltinAdministratorsSid, nullptr, &administrators, &size)) {
        logger.error("CreateWellKnownSid failed. Error code: %u", GetLastError());
        return false;
    }
    BOOL isMember = FALSE;
    if (!CheckTokenMembership(checked.get(), &administrators, &isMember)) {
        logger.error("CheckTokenMembership failed. Error code: %u", GetLastError());
        return false;
    }
    if (isMember) return true;

    // An administrator's everyday token does not say so; the one that it is linked to does.
    if (!checked.isValid() && !OpenProcessToken(GetCurrentProcess(), TOKEN_QUERY, checked.receive())) {
        logger.error("OpenProcessToken failed. Error code: %u", GetLastError());
        return false;
    }
    TOKEN_LINKED_TOKEN linked{};
    if (!GetTokenInformation(checked.get(), TokenLinkedToken, &linked, sizeof(linked), &size)) {
        logger.error("GetTokenInformation failed. Error code: %u", GetLastError());
        return false;
    }
    const ScopedHandle full(linked.LinkedToken);
    if (!CheckTokenMembership(full.get(), &administrators, &isMember)) {
        logger.error("CheckTokenMembership for token failed. Error code: %u", GetLastError());
        return false;
    }
    return isMember;
}

bool isElevated() {
    ScopedHandle token;
    TOKEN_ELEVATION elevation{};
    DWORD size = 0;
    return OpenProcessToken(GetCurrentProcess(), TOKEN_QUERY, token.receive()) &&
           GetTokenInformation(token.get(), TokenElevation, &elevation, sizeof(elevation), &size) &&
           elevation.TokenIsElevated;
}

void splitUserName(std::string_view fullName, std::wstring& domain, std::wstring& account) {
    const auto full = text::toWide(fullName);
    if (const auto slash = full.find(L'\\'); slash != std::wstring::npos) {
        domain = full.substr(0, slash);
        account = full.substr(slash + 1);
        return;
    }
    if (const auto at = full.find(L'@'); at != std::wstring::npos) {
        account = full.substr(0, at);
        domain = full.substr(at + 1);
        return;
    }
    account = full;
    domain.clear();

    SID sid{};
    DWORD sidSize = 0, length = 0;
    SID_NAME_USE use = SidTypeUnknown;
    LookupAccountNameW(nullptr, full.c_str(), nullptr, &sidSize, nullptr, &length, &use);
    std::wstring found(length, L'\0');
    if (sidSize <= sizeof(sid) &&
        LookupAccountNameW(nullptr, full.c_str(), &sid, &sidSize, found.data(), &length, &use) &&
        use == SidTypeUser) {
        domain = found.substr(0, length);
    }
}

std::optional<SID> findUser(const std::wstring& name) {
    SID user{};
    std::wstring domain(256, L'\0');
    DWORD size = sizeof(user), length = static_cast<DWORD>(domain.size());
    SID_NAME_USE use = SidTypeUnknown;
    if (name.empty() ||
        !LookupAccountNameW(nullptr, name.c_str(), &user, &size, domain.data(), &length, &use))
        return std::nullopt;
    return user;
}

} // namespace common::util

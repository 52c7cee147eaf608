#include <algorithm>
#include <cstddef>
#include <cwchar>
#include <optional>
#include <sstream>

#include "platform/state/Accounts.h"
#include "platform/state/Database.h"
#include "platform/system/Errors.h"
#include "platform/system/Identity.h"
#include "platform/system/Process.h"
#include "processthreadsapi.h"
#include "securitybaseapi.h"
#include "winbase.h"

using platform::succeeded;
using platform::database::errorCodeOf;

namespace {

struct KnownSid {
    WELL_KNOWN_SID_TYPE type;
    SID sid;
};
constexpr KnownSid knownSids[] = {
    {WinInteractiveSid, {1, 1, SECURITY_NT_AUTHORITY, {4}}},
    {WinAuthenticatedUserSid, {1, 1, SECURITY_NT_AUTHORITY, {11}}},
    {WinLocalSystemSid, {1, 1, SECURITY_NT_AUTHORITY, {18}}},
    {WinBuiltinAdministratorsSid, {1, 2, SECURITY_NT_AUTHORITY, {32, 544}}},
    {WinCreatorOwnerRightsSid, {1, 1, {{0, 0, 0, 0, 0, 3}}, {4}}},
};

bool operator==(const SID& one, const SID& other) {
    return one.SubAuthorityCount == other.SubAuthorityCount &&
           std::equal(std::begin(one.IdentifierAuthority.Value), std::end(one.IdentifierAuthority.Value),
                      other.IdentifierAuthority.Value) &&
           std::equal(one.SubAuthority, one.SubAuthority + one.SubAuthorityCount, other.SubAuthority);
}

// Reads a text such as S-1-5-21-...
std::optional<SID> parseSid(const std::wstring& text) {
    std::wistringstream stream(text.substr(std::min<std::size_t>(2, text.size())));
    unsigned revision = 0;
    std::uint64_t authority = 0;
    wchar_t dash = 0;
    if (!(stream >> revision >> dash >> authority)) return std::nullopt;
    SID sid{static_cast<BYTE>(revision), 0, {}, {}};
    for (int i = 5; i >= 0; --i, authority >>= 8)
        sid.IdentifierAuthority.Value[i] = static_cast<BYTE>(authority);
    for (DWORD part = 0; sid.SubAuthorityCount < std::size(sid.SubAuthority) && stream >> dash >> part;) {
        sid.SubAuthority[sid.SubAuthorityCount++] = part;
    }
    return sid;
}

bool isMember(const platform::Identity& identity, const SID& group) {
    const auto known = std::find_if(std::begin(knownSids), std::end(knownSids),
                                    [&](const auto& entry) { return entry.sid == group; });
    if (known != std::end(knownSids)) {
        switch (known->type) {
            case WinAuthenticatedUserSid:
                return true;
            case WinInteractiveSid:
                return identity.sid != platform::systemAccount().sid;
            case WinBuiltinAdministratorsSid:
                return identity.isAdministrator();
            case WinLocalSystemSid:
            case WinCreatorOwnerRightsSid:
                break;
        }
    }
    const auto own = parseSid(identity.sid);
    return own && *own == group;
}

// A signed-in administrator has two tokens. Returns the other one: the limited or the elevated one.
std::optional<platform::Identity> linkedTo(platform::Identity identity) {
    const auto account = platform::findAccount(identity.sid);
    if (!account || !account->administrator || account->sid == platform::systemAccount().sid)
        return std::nullopt;
    identity.elevated = !identity.elevated;
    return identity;
}

constexpr DWORD shutdownPrivilege = 19;

// The privileges that the client uses.
constexpr struct {
    const wchar_t* name;
    DWORD number;
} privileges[] = {{L"SeTcbPrivilege", 7},
                  {L"SeSecurityPrivilege", 8},
                  {L"SeBackupPrivilege", 17},
                  {L"SeShutdownPrivilege", shutdownPrivilege},
                  {L"SeDebugPrivilege", 20}};

template <typename T>
DWORD give(const T& value, void* buffer, DWORD size, DWORD* needed) {
    if (needed) *needed = sizeof(T);
    if (size < sizeof(T)) return ERROR_INSUFFICIENT_BUFFER;
    *static_cast<T*>(buffer) = value;
    return ERROR_SUCCESS;
}

DWORD giveUser(const platform::Identity& identity, void* buffer, DWORD size, DWORD* needed) {
    struct {
        TOKEN_USER user;
        SID sid;
    } answer{};
    const auto sid = parseSid(identity.sid);
    if (!sid) return ERROR_NONE_MAPPED;
    answer.sid = *sid;
    if (const auto error = give(answer, buffer, size, needed); error != ERROR_SUCCESS) return error;
    auto* const given = static_cast<decltype(answer)*>(buffer);
    given->user.User.Sid = &given->sid;
    return ERROR_SUCCESS;
}

// The system account has all these privileges, and they are always active. No other account has any.
bool holdsPrivileges(const platform::Identity& identity) {
    return identity.sid == platform::systemAccount().sid;
}

DWORD givePrivileges(const platform::Identity& identity, void* buffer, DWORD size, DWORD* needed) {
    const auto count = holdsPrivileges(identity) ? std::size(privileges) : 0;
    *needed =
        static_cast<DWORD>(offsetof(TOKEN_PRIVILEGES, Privileges) + count * sizeof(LUID_AND_ATTRIBUTES));
    if (size < *needed) return ERROR_INSUFFICIENT_BUFFER;
    auto& list = *static_cast<TOKEN_PRIVILEGES*>(buffer);
    list.PrivilegeCount = 0;
    for (const auto& privilege : privileges) {
        if (list.PrivilegeCount == count) break;
        list.Privileges[list.PrivilegeCount++] = {{privilege.number, 0}, SE_PRIVILEGE_ENABLED};
    }
    return ERROR_SUCCESS;
}

} // namespace

DWORD platform::accessBy(const ACL& list, const SID& owner) {
    const auto caller = threadIdentity();
    SID ownerRights{};
    DWORD access = 0, size = sizeof(ownerRights);
    CreateWellKnownSid(WinCreatorOwnerRightsSid, nullptr, &ownerRights, &size);
    for (DWORD i = 0; i < list.AceCount; ++i) {
        const auto& sid = list.Aces[i].Sid;
        if (isMember(caller, sid == ownerRights ? owner : sid)) access |= list.Aces[i].Mask;
    }
    return access;
}

SID platform::ownerFor(const Identity& identity) {
    const bool isAdministrator = identity.isAdministrator() && identity.sid != systemAccount().sid;
    SID sid{};
    DWORD size = sizeof(sid);
    if (isAdministrator) CreateWellKnownSid(WinBuiltinAdministratorsSid, nullptr, &sid, &size);
    return isAdministrator ? sid : parseSid(identity.sid).value_or(sid);
}

BOOL EqualSid(PSID one, PSID other) {
    return *one == *other;
}

BOOL CreateWellKnownSid(WELL_KNOWN_SID_TYPE type, PSID, PSID sid, DWORD* size) {
    const auto known = std::find_if(std::begin(knownSids), std::end(knownSids),
                                    [&](const auto& entry) { return entry.type == type; });
    if (known == std::end(knownSids)) return succeeded(ERROR_INVALID_PARAMETER);
    return succeeded(give(known->sid, sid, *size, size));
}

BOOL LookupAccountNameW(LPCWSTR, LPCWSTR name, PSID sid, DWORD* sidSize, LPWSTR domain, DWORD* domainLength,
                        SID_NAME_USE* use) {
    return succeeded(errorCodeOf([&]() -> DWORD {
        const std::wstring_view full(name);
        const auto slash = full.find(L'\\');
        const auto account = slash == std::wstring_view::npos
                                 ? platform::findAccount(L"", full)
                                 : platform::findAccount(full.substr(0, slash), full.substr(slash + 1));
        const auto accountSid = account ? parseSid(account->sid) : std::nullopt;
        if (!accountSid) return ERROR_NONE_MAPPED;

        const auto needed = static_cast<DWORD>(account->domain.size() + 1);
        if (*sidSize < sizeof(SID) || *domainLength < needed) {
            *sidSize = sizeof(SID);
            *domainLength = needed;
            return ERROR_INSUFFICIENT_BUFFER;
        }
        *sid = *accountSid;
        std::wcscpy(domain, account->domain.c_str());
        *domainLength = needed - 1;
        *use = account->sid == platform::systemAccount().sid ? SidTypeWellKnownGroup : SidTypeUser;
        return ERROR_SUCCESS;
    }));
}

BOOL AddAccessAllowedAce(ACL* list, DWORD, DWORD mask, PSID sid) {
    if (list->AceCount == std::size(list->Aces)) return succeeded(ERROR_INSUFFICIENT_BUFFER);
    list->Aces[list->AceCount++] = {mask, *sid};
    return TRUE;
}

BOOL OpenProcessToken(HANDLE handle, DWORD, HANDLE* token) {
    return succeeded(errorCodeOf([&]() -> DWORD {
        const auto process = platform::processOf(handle);
        if (!process) return ERROR_INVALID_HANDLE;
        if (process->hasEnded()) return ERROR_ACCESS_DENIED;
        *token = platform::openToken(process->identity());
        return ERROR_SUCCESS;
    }));
}

BOOL DuplicateTokenEx(HANDLE handle, DWORD, SECURITY_ATTRIBUTES*, SECURITY_IMPERSONATION_LEVEL, TOKEN_TYPE,
                      HANDLE* duplicate) {
    const auto token = platform::objectOf<platform::Token>(handle);
    if (!token) return succeeded(ERROR_INVALID_HANDLE);
    *duplicate = platform::openToken(token->identity);
    return TRUE;
}

BOOL GetTokenInformation(HANDLE handle, TOKEN_INFORMATION_CLASS what, void* value, DWORD size,
                         DWORD* needed) {
    return succeeded(errorCodeOf([&]() -> DWORD {
        const auto token = platform::objectOf<platform::Token>(handle);
        if (!token) return ERROR_INVALID_HANDLE;
        const auto& identity = token->identity;
        switch (what) {
            case TokenUser:
                return giveUser(identity, value, size, needed);
            case TokenPrivileges:
                return givePrivileges(identity, value, size, needed);
            case TokenSessionId:
                return give(identity.session, value, size, needed);
            case TokenElevation:
                return give(TOKEN_ELEVATION{identity.isAdministrator()}, value, size, needed);
            case TokenLinkedToken: {
                const auto linked = linkedTo(identity);
                if (!linked) return ERROR_NO_SUCH_LOGON_SESSION;
                if (size < sizeof(TOKEN_LINKED_TOKEN)) return ERROR_INSUFFICIENT_BUFFER;
                return give(TOKEN_LINKED_TOKEN{platform::openToken(*linked)}, value, size, needed);
            }
        }
        return ERROR_INVALID_PARAMETER;
    }));
}

BOOL SetTokenInformation(HANDLE handle, TOKEN_INFORMATION_CLASS what, void* value, DWORD size) {
    return succeeded(errorCodeOf([&]() -> DWORD {
        const auto token = platform::objectOf<platform::Token>(handle);
        if (!token) return ERROR_INVALID_HANDLE;
        if (what != TokenSessionId || size < sizeof(DWORD)) return ERROR_INVALID_PARAMETER;
        if (platform::threadIdentity().sid != platform::systemAccount().sid) return ERROR_PRIVILEGE_NOT_HELD;
        token->identity.session = *static_cast<const DWORD*>(value);
        return ERROR_SUCCESS;
    }));
}

BOOL CheckTokenMembership(HANDLE handle, PSID group, BOOL* result) {
    return succeeded(errorCodeOf([&]() -> DWORD {
        const auto token = platform::objectOf<platform::Token>(handle);
        if (handle && !token) return ERROR_INVALID_HANDLE;
        *result = isMember(token ? token->identity : platform::threadIdentity(), *group);
        return ERROR_SUCCESS;
    }));
}

BOOL ImpersonateLoggedOnUser(HANDLE handle) {
    const auto token = platform::objectOf<platform::Token>(handle);
    if (!token) return succeeded(ERROR_INVALID_HANDLE);
    platform::impersonate(token->identity);
    return TRUE;
}

BOOL RevertToSelf() {
    platform::impersonate(std::nullopt);
    return TRUE;
}

BOOL LookupPrivilegeValueW(LPCWSTR, LPCWSTR name, LUID* luid) {
    for (const auto& privilege : privileges) {
        if (std::wcscmp(privilege.name, name) != 0) continue;
        *luid = {privilege.number, 0};
        return TRUE;
    }
    return succeeded(ERROR_NO_SUCH_PRIVILEGE);
}

BOOL LookupPrivilegeNameW(LPCWSTR, const LUID* luid, LPWSTR name, DWORD* length) {
    for (const auto& privilege : privileges) {
        if (privilege.number != luid->LowPart) continue;
        const auto needed = static_cast<DWORD>(std::wcslen(privilege.name));
        if (*length <= needed) return succeeded(ERROR_INSUFFICIENT_BUFFER);
        std::wcscpy(name, privilege.name);
        *length = needed;
        return TRUE;
    }
    return succeeded(ERROR_NO_SUCH_PRIVILEGE);
}

BOOL AdjustTokenPrivileges(HANDLE handle, BOOL, TOKEN_PRIVILEGES* wanted, DWORD, TOKEN_PRIVILEGES*, DWORD*) {
    const auto token = platform::objectOf<platform::Token>(handle);
    if (!token) return succeeded(ERROR_INVALID_HANDLE);
    // Accounts of people have the privilege for a shutdown at most.
    return succeeded(errorCodeOf([&] {
        const bool holds =
            holdsPrivileges(token->identity) ||
            (wanted && wanted->PrivilegeCount == 1 &&
             wanted->Privileges[0].Luid.LowPart == shutdownPrivilege && token->identity.mayShutDown());
        SetLastError(holds ? ERROR_SUCCESS : ERROR_NOT_ALL_ASSIGNED);
        return ERROR_SUCCESS;
    }));
}

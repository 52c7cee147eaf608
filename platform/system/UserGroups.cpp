#include <cstdlib>
#include <optional>
#include <string>

#include "lmaccess.h"
#include "platform/state/Accounts.h"
#include "platform/state/Database.h"
#include "platform/state/Settings.h"
#include "platform/system/CallerMemory.h"
#include "platform/system/Errors.h"
#include "platform/system/Identity.h"
#include "text/Text.h"

using namespace platform;

namespace {

// Accepts a name from GetUserNameExW, or one without a domain.
std::optional<Account> findUser(std::wstring_view name) {
    const auto domain = text::toWide(setting("domain"));
    if (!domain.empty() && name.substr(0, domain.size() + 1) == domain + L'\\')
        name.remove_prefix(domain.size() + 1);
    return findAccount(L"", name);
}

template <typename Record>
DWORD handOut(const std::vector<std::wstring>& names, LPWSTR Record::*name, BYTE** groups, DWORD* count,
              DWORD* total) {
    std::vector<std::pair<Record, std::wstring>> records;
    for (const auto& each : names) records.push_back({{}, each});
    *groups = reinterpret_cast<BYTE*>(packForCaller(records, name));
    *count = *total = static_cast<DWORD>(names.size());
    return *groups ? NERR_Success : ERROR_NOT_ENOUGH_MEMORY;
}

} // namespace

BOOL GetUserNameExW(EXTENDED_NAME_FORMAT format, LPWSTR buffer, DWORD* length) {
    return succeeded(database::errorCodeOf([&]() -> DWORD {
        const auto account = findAccount(threadIdentity().sid);
        if (!account) return ERROR_NONE_MAPPED;
        const auto domain = format == NameSamCompatible ? account->domain : text::toWide(setting("domain"));
        if (domain.empty()) return ERROR_NONE_MAPPED;
        const auto name = domain + L'\\' + account->name;
        const auto room = std::exchange(*length, static_cast<DWORD>(name.size()));
        if (room <= name.size()) return ERROR_MORE_DATA;
        buffer[name.copy(buffer, name.size())] = L'\0';
        return ERROR_SUCCESS;
    }));
}

NET_API_STATUS NetUserGetLocalGroups(LPCWSTR, LPCWSTR user, DWORD, DWORD, BYTE** groups, DWORD, DWORD* count,
                                     DWORD* total) {
    return database::errorCodeOf([&]() -> DWORD {
        const auto account = findUser(user);
        if (!account) return NERR_UserNotFound;
        std::vector<std::wstring> names{L"Users"};
        if (account->administrator) names.insert(names.begin(), L"Administrators");
        return handOut(names, &LOCALGROUP_USERS_INFO_0::lgrui0_name, groups, count, total);
    });
}

NET_API_STATUS NetUserGetGroups(LPCWSTR, LPCWSTR user, DWORD, BYTE** groups, DWORD, DWORD* count,
                                DWORD* total) {
    return database::errorCodeOf([&]() -> DWORD {
        if (!findUser(user)) return NERR_UserNotFound;
        const auto* const name = setting("domain").empty() ? L"None" : L"Domain Users";
        return handOut({name}, &GROUP_USERS_INFO_0::grui0_name, groups, count, total);
    });
}

NET_API_STATUS NetApiBufferFree(void* buffer) {
    std::free(buffer);
    return NERR_Success;
}

#include "platform/system/Logon.h"

#include "platform/state/Accounts.h"
#include "platform/state/Database.h"
#include "platform/system/Errors.h"
#include "winbase.h"

namespace platform {

DWORD logOn(std::wstring_view domain, std::wstring_view user, std::wstring_view password, bool fromNetwork,
            Identity& identity) {
    const auto account = findAccount(domain, user);
    if (!account || account->sid == systemAccount().sid || !isPassword(*account, password))
        return ERROR_LOGON_FAILURE;
    if (account->networkOnly && !fromNetwork) return ERROR_LOGON_TYPE_NOT_GRANTED;
    identity = {account->sid, processIdentity().session, fromNetwork && account->administrator};
    return ERROR_SUCCESS;
}

} // namespace platform

BOOL LogonUserW(LPCWSTR user, LPCWSTR domain, LPCWSTR password, DWORD type, DWORD, HANDLE* token) {
    return platform::succeeded(platform::database::errorCodeOf([&] {
        platform::Identity identity;
        const auto error = platform::logOn(domain ? domain : L"", user, password ? password : L"",
                                           type == LOGON32_LOGON_NETWORK, identity);
        if (error == ERROR_SUCCESS) *token = platform::openToken(std::move(identity));
        return error;
    }));
}

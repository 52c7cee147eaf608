// PasswordPrivacyDll.dll. It returns a stored sign-in to a caller that has its key, and signs a user in at
// the logon screen. `machine vault` fills it.

#include "platform/security/PasswordVault.h"

#include <algorithm>

#include "passwordprivacy.h"
#include "platform/machine/LogonScreen.h"
#include "platform/state/Database.h"

namespace {

using namespace platform;

enum Result : int { Done = 0, Unavailable = 1, UnknownKey = -3, NoRoom = -4, Failed = -5 };

// Errors of the machine's database must not leave the module.
template <typename Work>
int resultOf(Work work) {
    int result = Failed;
    database::errorCodeOf([&] {
        result = work();
        return ERROR_SUCCESS;
    });
    return result;
}

bool give(const std::wstring& text, VdkBuffer* buffer) {
    if (buffer->capacity <= static_cast<int>(text.size())) return false;
    *std::copy(text.begin(), text.end(), buffer->text) = L'\0';
    return true;
}

} // namespace

extern "C" {

[[gnu::visibility("default")]] int vdkCheckCredentialProviderState() {
    return resultOf([] { return isCredentialProviderLoaded() ? Done : Unavailable; });
}

[[gnu::visibility("default")]] int vdkRetrieveUserCredentials(const wchar_t* key, VdkBuffer* domain,
                                                              VdkBuffer* user, VdkBuffer* password) {
    return resultOf([&]() -> int {
        const auto entry = findInVault(key);
        if (!entry) return UnknownKey;
        if (domain->capacity == 0) {
            const auto longest = std::max({entry->domain.size(), entry->user.size(), entry->password.size()});
            return static_cast<int>(longest + 1);
        }
        return give(entry->domain, domain) && give(entry->user, user) && give(entry->password, password)
                   ? Done
                   : NoRoom;
    });
}

[[gnu::visibility("default")]] int vdkLogonUser(const wchar_t* domain, const wchar_t* user,
                                                const wchar_t* password) {
    return resultOf([&] { return static_cast<int>(enterCredentials(domain, user, password)); });
}
}

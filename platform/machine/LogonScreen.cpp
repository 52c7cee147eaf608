/*
 * Plays the logon screen of the console session for programs. It counts as visible while nobody is
 * signed in or the session is locked, and both functions check this first. OpenEventW shows the
 * state of the credential provider as a named event, which can be opened only while the provider
 * is loaded.
 */
#include "platform/machine/LogonScreen.h"

#include <chrono>
#include <memory>

#include "platform/machine/SessionChanges.h"
#include "platform/state/Database.h"
#include "platform/state/Sessions.h"
#include "platform/state/Settings.h"
#include "platform/system/Errors.h"
#include "platform/system/Object.h"
#include "synchapi.h"
#include "winerror.h"

namespace platform {
namespace {

using namespace std::chrono_literals;

constexpr std::wstring_view providerEvent = L"Global\\QDMSVUCredentialEvent";

// Programs can only check whether this event exists.
class ProviderEvent final : public Object {};

} // namespace

bool isCredentialProviderLoaded() {
    const auto session = consoleSession();
    if (!session || (session->user && !session->locked)) return false;
    // Any setting other than these two means that the provider never appears.
    const auto provider = setting("credential-provider");
    // The provider appears some time after Ctrl+Alt+Del.
    return provider == "there" || (provider == "late" && sinceCtrlAltDel() >= 1s);
}

DWORD enterCredentials(std::wstring_view domain, std::wstring_view user, std::wstring_view password) {
    const auto session = consoleSession();
    if (!session || (session->user && !session->locked)) return ERROR_INVALID_FUNCTION;
    const auto account = findAccount(domain, user);
    // An unknown account, the system account and a wrong password give the same error, so the
    // caller can't tell them apart.
    if (!account || account->sid == systemAccount().sid || !isPassword(*account, password))
        return ERROR_LOGON_FAILURE;
    if (account->networkOnly) return ERROR_LOGON_TYPE_NOT_GRANTED;
    if (!session->user) return signIn(*account, false) ? ERROR_SUCCESS : ERROR_BUSY;
    // A locked session opens only for the user who locked it in; another valid account is turned
    // away.
    if (session->user->sid != account->sid) return ERROR_ACCESS_DENIED;
    return unlockSession(session->id) ? ERROR_SUCCESS : ERROR_BUSY;
}

} // namespace platform

HANDLE OpenEventW(DWORD, BOOL, LPCWSTR name) {
    using namespace platform;
    HANDLE event = nullptr;
    succeeded(database::errorCodeOf([&]() -> DWORD {
        if (name != providerEvent || !isCredentialProviderLoaded()) return ERROR_FILE_NOT_FOUND;
        event = openHandle(std::make_shared<ProviderEvent>());
        return ERROR_SUCCESS;
    }));
    return event;
}

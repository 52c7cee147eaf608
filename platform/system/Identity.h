#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/system/Object.h"
#include "securitybaseapi.h"

// Simulated: every process of the machine runs as the same user of the host. The environment of a process
// names the account as which it acts.
namespace platform {

// The content of an access token: an account, a session, and whether the rights of an administrator are
// active. A process passes its identity on to the programs that it starts.
struct Identity {
    std::wstring sid;
    DWORD session = 0;
    bool elevated = false;

    // Whether the rights of an administrator are active. An administrator who is not elevated does not have
    // them.
    bool isAdministrator() const;
    // The system account can always shut the computer down. For people, a setting of the machine decides.
    bool mayShutDown() const;
};

// The rights that a list gives this thread. `owner` is the owner of the object.
DWORD accessBy(const ACL& list, const SID& owner = {});

// The owner of new objects of this identity.
SID ownerFor(const Identity& identity);

// The identity of Windows services.
Identity systemIdentity(DWORD session = 0);

// The identity of this process. A program that was started by hand acts as the user at the console, not
// elevated.
Identity processIdentity();
// The identity of the user whom this thread impersonates, or else that of the process.
Identity threadIdentity();
void impersonate(std::optional<Identity> identity);

// The object behind a token handle.
class Token final : public Object {
public:
    explicit Token(Identity identity) : identity(std::move(identity)) {}

    Identity identity;
};

HANDLE openToken(Identity identity);

// The environment variable with the identity, and its format.
constexpr std::string_view identityVariable = "MACHINE_TOKEN";
std::string toText(const Identity& identity);
Identity toIdentity(std::string_view text);
// For programs that don't use the accounts.
inline bool isElevated(std::string_view text) {
    return text.find(" elevated ") != text.npos;
}

} // namespace platform

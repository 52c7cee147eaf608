#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/system/Object.h"
#include "securitybaseapi.h"

// Simulated: every process of the machine runs as one user of the host, and carries in its environment as
// whom it acts.
namespace platform {

// What an access token says: an account, a session, and whether an administrator's rights are in effect. A
// process hands its identity on to those that it starts.
struct Identity {
    std::wstring sid;
    DWORD session = 0;
    bool elevated = false;

    // Whether it acts with an administrator's rights; an administrator who is not elevated does not.
    bool isAdministrator() const;
    // The system account may always shut the computer down; people may where the machine is set so.
    bool mayShutDown() const;
};

// What a list allows this thread. The owner is that of the object whose list it is.
DWORD accessBy(const ACL& list, const SID& owner = {});

// To whom belongs what it makes.
SID ownerFor(const Identity& identity);

// The services' own.
Identity systemIdentity(DWORD session = 0);

// This process's. One that was started by hand acts as the user at the console, not elevated.
Identity processIdentity();
// That of the user whom this thread impersonates, or else the process's.
Identity threadIdentity();
void impersonate(std::optional<Identity> identity);

// What a token handle stands for.
class Token final : public Object {
public:
    explicit Token(Identity identity) : identity(std::move(identity)) {}

    Identity identity;
};

HANDLE openToken(Identity identity);

// The variable that carries it, and its form.
constexpr std::string_view identityVariable = "MACHINE_TOKEN";
std::string toText(const Identity& identity);
Identity toIdentity(std::string_view text);
// For who knows no accounts.
inline bool isElevated(std::string_view text) {
    return text.find(" elevated ") != text.npos;
}

} // namespace platform

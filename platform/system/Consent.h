#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/state/Accounts.h"
#include "platform/system/Identity.h"

// Simulated: the prompt with which the system asks its user whether a program may run as administrator. It
// stays until somebody answers, or until the program that waits for it ends.
namespace platform {

// Gives the identity an administrator's rights, or tells why not: ERROR_CANCELLED when the user declined. Who
// has no such rights answers with the name and password of somebody who has them. Where the computer is set
// not to ask, everybody goes on with the rights that they have.
DWORD elevate(Identity& identity, const std::string& program);

struct Prompt {
    std::int64_t id;
    std::string program;
    bool asksForAccount;
};
// The oldest one that is still open.
std::optional<Prompt> openPrompt();
// The account is that of the administrator who has signed in for it. False when the prompt has gone.
bool answerPrompt(const Prompt& prompt, bool isAccepted, const std::optional<Account>& administrator);

} // namespace platform

#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/state/Accounts.h"
#include "platform/system/Identity.h"

// Simulated: the prompt with which Windows asks whether a program may run as administrator. It stays until it
// is answered, or until the waiting program ends.
namespace platform {

// Gives the identity the rights of an administrator. Returns ERROR_CANCELLED when the user has declined. A
// user without these rights must enter the name and password of an administrator. If the machine's prompts
// are switched off, every user continues with their own rights.
DWORD elevate(Identity& identity, const std::string& program);

struct Prompt {
    std::int64_t id;
    std::string program;
    bool asksForAccount;
};
// The oldest prompt without an answer.
std::optional<Prompt> openPrompt();
// The account is that of the administrator who has signed in for the prompt. Returns false when the prompt no
// longer exists.
bool answerPrompt(const Prompt& prompt, bool isAccepted, const std::optional<Account>& administrator);

} // namespace platform

#pragma once

#include <string>

#include "common/logging/ILogger.h"
#include "passwordprivacy.h"
#include "session/EncryptedString.h"

namespace solvane::service {

// Somebody's sign-in. Nothing of it stays in memory when it goes.
struct SignIn {
    SignIn() = default;
    SignIn(const SignIn&) = delete;
    SignIn& operator=(const SignIn&) = delete;
    ~SignIn() {
        for (auto* const text : {&domain, &user, &password}) wipe(*text);
    }

    std::wstring domain, user, password;
};

// The library that opens a credential key, and signs in at the logon screen. An installation can be without
// it: it is loaded when somebody needs it, and then nothing of this works.
//
// Any thread may call it.
class PasswordPrivacy {
public:
    explicit PasswordPrivacy(common::ILogger& logger) : _logger(logger) {}

    // As the library's own: 0 when somebody can be signed in, 1 when not.
    int checkCredentialProviderState() const;
    bool retrieveUserCredentials(const EncryptedString& key, SignIn& credentials) const;
    bool logonUser(const SignIn& credentials) const;

private:
    common::ILogger& _logger;
};

} // namespace solvane::service

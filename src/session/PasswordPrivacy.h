#pragma once

#include <string>

#include "common/logging/ILogger.h"
#include "passwordprivacy.h"
#include "session/EncryptedString.h"

namespace solvane::service {

// A user's name and password. The destructor wipes them.
struct SignIn {
    SignIn() = default;
    SignIn(const SignIn&) = delete;
    SignIn& operator=(const SignIn&) = delete;
    ~SignIn() {
        for (auto* const text : {&domain, &user, &password}) wipe(*text);
    }

    std::wstring domain, user, password;
};

// The library that gets a user's name and password for a key, and signs the user in at the logon screen. It
// is loaded at the first call. Where the installation lacks it, each call fails.
//
// Any thread may call it.
class PasswordPrivacy {
public:
    explicit PasswordPrivacy(common::ILogger& logger) : _logger(logger) {}

    // The library's own numbers: 0 when a user can be signed in, 1 when not.
    int checkCredentialProviderState() const;
    bool retrieveUserCredentials(const EncryptedString& key, SignIn& credentials) const;
    bool logonUser(const SignIn& credentials) const;

private:
    common::ILogger& _logger;
};

} // namespace solvane::service

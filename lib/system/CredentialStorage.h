#pragma once

#include "system/ICredentialStorage.h"

namespace common::credentialstorage {

// Uses the credential manager of the signed-in account. That of the system account would outlive the client,
// and every other on the computer has the same: what a service keeps lies in the application-data folder, and
// goes with the installation. Has no state: any thread may call it.
class CredentialStorage final : public ICredentialStorage {
public:
    bool save(const std::wstring& target, const std::wstring& user, const std::wstring& secret) override;
    bool load(const std::wstring& target, std::wstring& user, std::wstring& secret) override;
};

} // namespace common::credentialstorage

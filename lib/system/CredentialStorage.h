#pragma once

#include "system/ICredentialStorage.h"

namespace common::credentialstorage {

// Uses the credential manager of the signed-in account. Has no state: any thread may call it.
class CredentialStorage final : public ICredentialStorage {
public:
    bool save(const std::wstring& target, const std::wstring& user, const std::wstring& secret) override;
    bool load(const std::wstring& target, std::wstring& user, std::wstring& secret) override;
};

} // namespace common::credentialstorage

#pragma once

#include "system/ICredentialStorage.h"

namespace common::credentialstorage {

// Keeps passwords in the user's credential manager. A service keeps them in a file of its installation, which
// goes with the client: all services of the computer share one credential manager. Any thread may call this.
class CredentialStorage final : public ICredentialStorage {
public:
    bool save(const std::wstring& target, const std::wstring& user, const std::wstring& secret) override;
    bool load(const std::wstring& target, std::wstring& user, std::wstring& secret) override;
};

} // namespace common::credentialstorage

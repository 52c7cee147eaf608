#pragma once

#include <string>

namespace common::credentialstorage {

// User names with their secrets, each pair under the name of what it opens.
class ICredentialStorage {
public:
    virtual ~ICredentialStorage() = default;

    virtual bool save(const std::wstring& target, const std::wstring& user, const std::wstring& secret) = 0;
    // False when there is nothing complete under that name; the outputs then stay as they are.
    virtual bool load(const std::wstring& target, std::wstring& user, std::wstring& secret) = 0;
};

} // namespace common::credentialstorage

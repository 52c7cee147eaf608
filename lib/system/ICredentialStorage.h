#pragma once

#include <string>

namespace common::credentialstorage {

// User names and passwords, each pair under the name of the place that it opens.
class ICredentialStorage {
public:
    virtual ~ICredentialStorage() = default;

    virtual bool save(const std::wstring& target, const std::wstring& user, const std::wstring& secret) = 0;
    // Returns false when there is no complete pair. The outputs are then unchanged.
    virtual bool load(const std::wstring& target, std::wstring& user, std::wstring& secret) = 0;
};

} // namespace common::credentialstorage

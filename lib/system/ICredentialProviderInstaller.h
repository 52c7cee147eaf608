#pragma once

namespace common {

class ICredentialProviderInstaller {
public:
    virtual ~ICredentialProviderInstaller() = default;

    virtual void install() = 0;
    virtual void uninstall() = 0;
};

} // namespace common

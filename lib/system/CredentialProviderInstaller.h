#pragma once

#include <filesystem>
#include <memory>

#include "common/Folders.h"
#include "common/ScopedHandle.h"
#include "common/logging/ILogger.h"
#include "common/params/IParams.h"
#include "system/ICredentialProviderInstaller.h"

namespace common {

// Installs the DLL by which the logon screen signs users in with stored passwords. The agents of several
// companies share it, and the last one removes it.
class CredentialProviderInstaller final : public ICredentialProviderInstaller {
public:
    // The mutex that lets agents install and remove one after the other. Only the system account may open it.
    // Null when it can't be made.
    static HANDLE createMutex();

    // Takes over the mutex, which may be null. `folder` has the DLL.
    CredentialProviderInstaller(IParams& params, std::unique_ptr<ILogger> logger, HANDLE mutex,
                                std::filesystem::path folder = util::getModuleDirectory());

    // Also repairs and updates an earlier installation. Takes a failed installation back.
    void install() override;
    void uninstall() override;

private:
    bool tryInstall();
    std::filesystem::path findProvider() const;
    bool copyProvider();
    bool deleteProvider();

    IParams& _params;
    const std::unique_ptr<ILogger> _logger;
    const ScopedHandle _mutex;
    const std::filesystem::path _folder;
};

} // namespace common

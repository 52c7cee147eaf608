#pragma once

#include <filesystem>
#include <memory>

#include "common/Folders.h"
#include "common/ScopedHandle.h"
#include "common/logging/ILogger.h"
#include "common/params/IParams.h"
#include "system/ICredentialProviderInstaller.h"

namespace common {

// Gives the logon screen the DLL that signs the console in with stored credentials. The agents of several
// companies share one on a machine, and the last one removes it.
class CredentialProviderInstaller final : public ICredentialProviderInstaller {
public:
    // The mutex that keeps two agents from installing and removing at once. Only LocalSystem may open it;
    // null when it can't be made.
    static HANDLE createMutex();

    // Owns the mutex, and goes on without a lock when there is none. The DLL is taken from `folder`.
    CredentialProviderInstaller(IParams& params, std::unique_ptr<ILogger> logger, HANDLE mutex,
                                std::filesystem::path folder = util::getModuleDirectory());

    // Also brings back what is missing or older. What fails is taken back.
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

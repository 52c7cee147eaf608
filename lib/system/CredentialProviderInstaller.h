#pragma once

#include <filesystem>
#include <utility>

#include "common/Folders.h"
#include "common/ScopedHandle.h"
#include "common/logging/Logger.h"

namespace common {

// Installs the DLL by which the logon screen signs users in with stored passwords. The agents of several
// companies share it, and the last one removes it.
class CredentialProviderInstaller {
public:
    // The mutex that lets agents install and remove one after the other. Only the system account may open it.
    // Null when it can't be made.
    static HANDLE createMutex();

    // `folder` has the DLL.
    explicit CredentialProviderInstaller(std::filesystem::path folder = util::getModuleDirectory())
        : _folder(std::move(folder)) {}

    // Also repairs and updates an earlier installation. Takes a failed installation back.
    void install();
    void uninstall();

private:
    bool tryInstall();
    std::filesystem::path findProvider();
    bool copyProvider();
    bool deleteProvider();

    Logger _logger{"CredentialProvider"};
    const ScopedHandle _mutex{createMutex()};
    const std::filesystem::path _folder;
};

} // namespace common

#pragma once

#include <filesystem>
#include <string>

#include "common/logging/Logger.h"
#include "common/params/IParams.h"
#include "system/ApplicationType.h"
#include "windows.h"

namespace solvane::processchecker {

enum class ProcessCheckerMode { Exit, RunAsService, RunInUserMode };

// Decides what this start of the process checker is for: to make itself a Windows service, to remove that
// service, or to watch the client, as a service or as the signed-in user.
class ServiceApplicationController {
public:
    // The current directory is the work folder.
    ServiceApplicationController(common::IParams& params, helper::ApplicationType type);

    // The exit code is for a process that is to end here.
    ProcessCheckerMode run(int& exitCode);

    const std::wstring& serviceName() const { return _serviceName; }

private:
    // Asks for an administrator's consent when that is needed. False when any step has failed.
    bool RegisterService();
    bool createAndStartService();
    bool createAndStartServiceIn(const std::filesystem::path& folder);
    bool startService(SC_HANDLE service);
    void addSafeModeEntry();
    std::wstring binaryPath(const std::filesystem::path& program) const;

    common::IParams& _params;
    common::Logger _logger{"ServiceApplicationController"};
    const helper::ApplicationType _type;
    // The Windows service begins its work when this process has ended.
    DWORD _starterPid = 0;
    std::wstring _serviceName;
};

} // namespace solvane::processchecker

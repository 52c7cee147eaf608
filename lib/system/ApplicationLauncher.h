#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "system/ApplicationType.h"
#include "system/SessionProcesses.h"

// Starts and ends the client's own programs.
namespace helper {

// The program's path, beside the running program. Empty when there is no such file.
std::filesystem::path getApplicationPath(ApplicationType type);

// Puts every part in quotes. Leaves out an empty value and the switch before it, which would otherwise count
// as set. Empty when the path is empty.
std::wstring makeCommandLine(const std::filesystem::path& path, const std::vector<std::wstring>& arguments);

enum class LaunchMode {
    // As this process's user, in this process's Windows session.
    Child,
    // In the given Windows session, as its user or as the system account.
    SessionUser,
    SessionSystem,
};

bool sendRequestLaunchApplication(DWORD sessionId, ApplicationType type,
                                  const std::vector<std::wstring>& arguments, LaunchMode mode,
                                  common::wts::StartedProcess& started);
bool sendRequestKillApplication(ApplicationType type);

// Whether the program has the signer of the running one. Another program must not be started for a user.
bool verifyApplicationCert(ApplicationType type);

} // namespace helper

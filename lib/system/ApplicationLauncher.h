#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "system/ApplicationType.h"
#include "system/SessionProcesses.h"

// Starting and ending the client's own programs.
namespace helper {

// Beside the running program; empty when there is no such file.
std::filesystem::path getApplicationPath(ApplicationType type);

// Every part in quotes. An empty value is left out together with the switch in front of it, which would
// otherwise read as set. Empty when the path is.
std::wstring makeCommandLine(const std::filesystem::path& path, const std::vector<std::wstring>& arguments);

enum class LaunchMode {
    // As this process's user, in its session.
    Child,
    // In the given session, as the user who is signed in there or as the system account.
    SessionUser,
    SessionSystem,
};

bool sendRequestLaunchApplication(DWORD sessionId, ApplicationType type,
                                  const std::vector<std::wstring>& arguments, LaunchMode mode,
                                  common::wts::StartedProcess& started);
bool sendRequestKillApplication(ApplicationType type);

// Whether the program of this kind is signed as the running one is. One that is not must not be started for a
// user.
bool verifyApplicationCert(ApplicationType type);

} // namespace helper

#pragma once

#include <filesystem>
#include <string>

#include "windows.h"

// Between the stop of a service and its start nobody but the update knows that it is to run. So another
// process of this package stands by: if the update is killed there, the computer stays within reach.
namespace package {

void startGuard(const std::wstring& serviceName, const std::filesystem::path& folder);

// What that process does: it waits for the end of the update, and starts a service that is stopped then.
void standGuard(const std::wstring& serviceName, const std::filesystem::path& folder, DWORD update);

} // namespace package

#pragma once

#include <filesystem>
#include <string>

#include "common/params/IParams.h"

// Installs and updates the agent. Both functions need an administrator's rights, and throw if they fail.
namespace package {

// Installs the agent of the company that the settings name, as a Windows service. The settings come from the
// servers, at an address that is valid once. A company's agent that is already there gets the new programs
// and settings, and stays the same device. `starter` has the command line's parameters about the user.
void install(const std::string& settingsUrl, const common::IParams& starter);

// Replaces the programs of an agent, and starts it again. If the new agent does not answer, the former one
// comes back. This also holds for install().
void update(const std::wstring& serviceName, const std::filesystem::path& folder);

} // namespace package

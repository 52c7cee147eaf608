#pragma once

#include <filesystem>
#include <string>

#include "common/params/IParams.h"

// What the package does with the unattended agent of a computer. Both need an administrator's rights, and
// throw when it could not be done.
namespace package {

// Makes the agent a service of the company that the settings name. They come from the service, at an address
// that is good for one installation. An agent that is there already gets the package's programs and these
// settings, and stays who it is. The starter is whoever sits at the computer, as the command line names them.
void install(const std::string& settingsUrl, const common::IParams& starter);

// Replaces the programs in the folder of a running service, and starts it again. Its files stay. Where the
// new agent gives no answer, the former one comes back; so it does when an agent is installed again.
void update(const std::wstring& serviceName, const std::filesystem::path& folder);

} // namespace package

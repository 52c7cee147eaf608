#pragma once

#include <string_view>

#include "widgets/tray/UnattendedUiSettings.h"

namespace solvane::unattended {

// The process that is the agent's tray. Returns its exit code: 1 when there is no screen, or when another
// process is the tray of this installation.
int unattendedUiMain();

// Which of the maker's servers have this address.
UnattendedEnvironment environmentOf(std::string_view websiteUrl);

} // namespace solvane::unattended

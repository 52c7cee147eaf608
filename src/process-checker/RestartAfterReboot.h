#pragma once

#include "common/params/IParams.h"
#include "system/ApplicationType.h"

// In user mode no service brings the client back after a restart of the computer. An entry of the user does,
// which the system takes out before it runs it.
namespace solvane::processchecker {

bool registerRestartAfterReboot(const common::IParams& params, helper::ApplicationType mainType);
bool unregisterRestartAfterReboot(const common::IParams& params);

} // namespace solvane::processchecker

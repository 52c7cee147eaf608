#pragma once

#include "common/params/IParams.h"
#include "system/ApplicationType.h"

// In user mode no service brings the client back after a restart of the computer. An entry of the user does,
// which the system takes out before it runs it.
namespace common::util {

bool registerRestartAfterReboot(const IParams& params, helper::ApplicationType mainType);
// Whatever this user's computer would start from this folder.
void unregisterRestartAfterReboot();

} // namespace common::util

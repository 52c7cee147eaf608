#pragma once

#include "common/params/IParams.h"
#include "system/ApplicationType.h"

// In user mode, an entry in the user's registry starts the client after a restart of the computer. Windows
// removes the entry before it runs it.
namespace common::util {

bool registerRestartAfterReboot(const IParams& params, helper::ApplicationType mainType);
// Removes all such entries for programs of this folder.
void unregisterRestartAfterReboot();

} // namespace common::util

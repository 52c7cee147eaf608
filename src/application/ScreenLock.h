#pragma once

#include "interprocess/messages/ComponentTestMessages.h"

namespace common {

// Has this process believe that the Windows session has changed, for a component test.
void playScreenLock(const interprocess::ipcmessages::ScreenLockEvent& event);

} // namespace common

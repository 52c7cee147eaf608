#pragma once

#include "interprocess/IpcMessage.h"

// As the tests count them, unlike the events inside a process.
namespace componenttest::common {

using namespace ::common;
using SessionChangeEvent = interprocess::ipcmessages::SessionChange;

} // namespace componenttest::common

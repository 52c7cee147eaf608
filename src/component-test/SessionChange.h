#pragma once

#include "interprocess/IpcMessage.h"

// The numbers that the tests use. They differ from those of the events inside a process.
namespace componenttest::common {

using namespace ::common;
using SessionChangeEvent = interprocess::ipcmessages::SessionChange;

} // namespace componenttest::common

#pragma once

#include "common/params/MemoryParams.h"

namespace common {

// What the client has computed about the computer: "HostId".
class ComputerParams final : public MemoryParams {};

} // namespace common

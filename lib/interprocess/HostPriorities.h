#pragma once

#include <map>

#include "system/ApplicationType.h"

namespace interprocess {

// Who takes part in the links. Of two kinds, the one with the lower number hosts the link.
using HostPriorities = std::map<helper::ApplicationType, int>;

// The client's own processes, and one guest more, who connects to all of them. None for no guest.
HostPriorities hostPriorities(helper::ApplicationType guest);

} // namespace interprocess

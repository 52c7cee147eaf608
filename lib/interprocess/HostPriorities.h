#pragma once

#include <map>

#include "system/ApplicationType.h"

namespace interprocess {

// The kinds of process that have links with each other. Of two kinds, the one with the lower number listens
// and the other one connects.
using HostPriorities = std::map<helper::ApplicationType, int>;

// The client's own kinds, and a guest that connects to all of them, if it is not None. The component test is
// one.
HostPriorities hostPriorities(helper::ApplicationType guest);

} // namespace interprocess

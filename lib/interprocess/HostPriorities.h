#pragma once

#include <map>

#include "system/ApplicationType.h"

namespace interprocess {

// The kinds of process that have links with each other. Of two kinds, the one with the lower number listens
// and the other one connects.
using HostPriorities = std::map<helper::ApplicationType, int>;

// The client's own kinds, and a guest: a kind that connects to all of them, such as the component test. None
// adds no guest.
HostPriorities hostPriorities(helper::ApplicationType guest);

} // namespace interprocess

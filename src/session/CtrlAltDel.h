#pragma once

#include "common/params/IParams.h"

namespace solvane::service {

// Has the system shown what it shows for Ctrl+Alt+Del, which no program can press. Takes the client's Windows service.
bool injectCtrlAltDel(common::IParams& params);

} // namespace solvane::service

#pragma once

#include "common/params/IParams.h"

namespace solvane::service {

// Has the system shown what it shows for Ctrl+Alt+Del, which no program can press: the tools program raises
// it, in the session that has the computer's screen or in this one, else the client's Windows service. True
// when it was the former. Blocks until that has ended.
bool injectCtrlAltDel(const common::IParams& params, bool isInActiveSession);

} // namespace solvane::service

#pragma once

#include "common/logging/Logger.h"

namespace common {

// Raises Ctrl+Alt+Del. Only a service may do that, and only while a policy of the computer allows it. This
// sets the policy for a moment.
class CtrlAltDelSender {
public:
    void send();

private:
    common::Logger _logger{"CtrlAltDelSender"};
};

} // namespace common

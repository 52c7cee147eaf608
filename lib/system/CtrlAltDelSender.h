#pragma once

#include "common/logging/Logger.h"

namespace common {

// Raises Ctrl+Alt+Del, which only a service may do, and only while a policy of the computer allows it. The
// policy is set for that moment and then put back.
class CtrlAltDelSender {
public:
    void send();

private:
    common::Logger _logger{"CtrlAltDelSender"};
};

} // namespace common

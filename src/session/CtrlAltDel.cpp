#include "session/CtrlAltDel.h"

#include "common/logging/Logger.h"
#include "system/Services.h"

namespace solvane::service {

bool injectCtrlAltDel(common::IParams& params) {
    using namespace common::serviceutils;
    common::Logger logger("solvane::service::injectCtrlAltDel");
    const auto type = static_cast<helper::ApplicationType>(params.getInt("ApplicationType", 0));
    // The process checker, which is that service, raises it.
    const auto name = getServiceName(type, &params, false);
    const bool isSent = ServiceMessageSender(name, static_cast<int>(CustomControl::SendCtrlAltDel));
    if (!isSent) logger.error("The service does not take the request for Ctrl+Alt+Del");
    return isSent;
}

} // namespace solvane::service

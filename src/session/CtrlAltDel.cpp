#include "session/CtrlAltDel.h"

#include "common/logging/Logger.h"
#include "common/params/Parameters.h"
#include "system/Commands.h"
#include "system/Services.h"
#include "text/Text.h"

namespace solvane::service {
namespace {

// The process checker, which is the client's Windows service, raises it.
void askService(const common::IParams& params) {
    using namespace common::serviceutils;
    ServiceMessageSender(text::toWide(params.getValue(param::ServiceName)),
                         static_cast<int>(CustomControl::SendCtrlAltDel));
}

} // namespace

bool injectCtrlAltDel(const common::IParams& params, bool isInActiveSession) {
    using namespace common::util;
    common::Logger logger("solvane::service::injectCtrlAltDel");
    if (params.getBool(param::UseFallbackCtrlAltDel, false)) {
        logger.debug("\"UseFallbackCtrlAltDel\" is set: Using fallback CtrlAltDel injection!");
        askService(params);
        return false;
    }
    const auto command = makeToolsCommand(L"-CtrlAltDel", {});
    const auto run = isInActiveSession ? executeCommandInActiveSession : executeCommand;
    if (!command.empty() && run(command, longestCommand)) return true;
    logger.warning("Primary CtrlAltDel injection failed, calling fallback!");
    askService(params);
    return false;
}

} // namespace solvane::service

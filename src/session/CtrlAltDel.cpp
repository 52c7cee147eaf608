#include "session/CtrlAltDel.h"

#include "common/logging/Logger.h"
#include "common/params/Parameters.h"
#include "system/Commands.h"
#include "system/Services.h"
#include "system/SessionProcesses.h"
#include "system/Users.h"
#include "text/Text.h"

namespace solvane::service {
namespace {

// The process checker is a Windows service, and may open the page.
void askService(const common::IParams& params) {
    using namespace common::serviceutils;
    ServiceMessageSender(text::toWide(params.getValue(param::ServiceName)), CustomControl::SendCtrlAltDel);
}

// LogonUI.exe draws the lock screen as well.
bool isPageOpen() {
    return common::wts::FindProcessInSession(WTSGetActiveConsoleSessionId(), L"LogonUI.exe") !=
               common::wts::noProcess &&
           !common::util::isUserAway(common::util::getConsoleLogonState());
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

void CtrlAltDelPage::open() {
    if (std::exchange(_isOpen, true)) return;
    _worker.queue().push(
        [this] {
            // The customer may have said no meanwhile.
            _isOpen = _rights.may(consent::Right::Control);
            if (!_isOpen) return;
            _worker.run([this] { return injectCtrlAltDel(_params, true); }, [this](bool) { waitForEnd(); });
        },
        _cover.timeUntilNextMs());
}

void CtrlAltDelPage::waitForEnd() {
    constexpr std::int64_t lookMs = 1000;
    _worker.queue().push(
        [this](bool& runAgain, std::uint32_t) {
            runAgain = _isOpen = isPageOpen();
            if (!_isOpen) _cover.onGone();
        },
        lookMs);
}

} // namespace solvane::service

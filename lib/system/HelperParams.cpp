#include "system/HelperParams.h"

#include "common/logging/Logger.h"
#include "common/params/Parameters.h"
#include "system/Sessions.h"
#include "text/Text.h"

namespace helper {

bool HelperParams::isService() const {
    return _params.getBool(param::Service, false);
}

DWORD HelperParams::findSession() {
    const auto user = getWtsStartingUsername();
    const auto find = [&](bool console) {
        return common::wts::FindStartingSession(user, getWtsStartingSessionId(), console);
    };
    const auto session = find(getWtsRdpMode() == RdpMode::Console);
    if (session != common::wts::noSession || getWtsRdpMode() != RdpMode::RemoteDesktop) return session;
    // Such as after a restart of the computer.
    const auto console = find(true);
    const auto there = common::wts::GetSessionDomainAndUserName(console);
    if (console == common::wts::noSession || (!there.empty() && there != user)) return common::wts::noSession;
    common::Logger("HelperParams")
        .debug("cant find valid session id for terminal mode. change to console mode.");
    setWtsRdpMode(RdpMode::Console);
    return console;
}

DWORD HelperParams::getWtsStartingSessionId() const {
    return static_cast<DWORD>(_params.getInt(param::WtsStartingSessionId, 0));
}

void HelperParams::setWtsStartingSessionId(DWORD sessionId) {
    _params.setValue(param::WtsStartingSessionId, std::to_string(static_cast<std::int32_t>(sessionId)));
}

std::wstring HelperParams::getWtsStartingUsername() const {
    return text::toWide(_params.getValue(param::WtsStartingUsername));
}

void HelperParams::setWtsStartingUsername(const std::wstring& name) {
    _params.setValue(param::WtsStartingUsername, text::toUtf8(name));
}

HelperParams::RdpMode HelperParams::getWtsRdpMode() const {
    return static_cast<RdpMode>(_params.getInt(param::WtsRdpMode, 0));
}

void HelperParams::setWtsRdpMode(RdpMode mode) {
    _params.setValue(param::WtsRdpMode, std::to_string(static_cast<std::int32_t>(mode)));
}

} // namespace helper

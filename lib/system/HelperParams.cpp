#include "system/HelperParams.h"

#include "common/params/Parameters.h"
#include "system/Sessions.h"
#include "text/Text.h"

namespace helper {

bool HelperParams::isService() const {
    return _params.getBool(param::Service, false);
}

DWORD HelperParams::findSession() const {
    const auto user = getWtsStartingUsername();
    const auto find = [&](bool console) {
        return common::wts::FindStartingSession(user, getWtsStartingSessionId(), console);
    };
    if (getWtsRdpMode() != RdpMode::RemoteDesktop) return find(true);
    const auto remote = find(false);
    if (remote != common::wts::noSession) return remote;
    const auto console = find(true);
    const bool isFree = common::wts::GetSessionUserName(console).empty();
    return isSomebodyElses(common::wts::GetSessionDomainAndUserName(console)) ||
                   (isFree && common::wts::IsSignedIn(user))
               ? common::wts::noSession
               : console;
}

bool HelperParams::isSomebodyElses(const std::wstring& user) const {
    return getWtsRdpMode() == RdpMode::RemoteDesktop && !user.empty() && user != getWtsStartingUsername();
}

bool HelperParams::isStarter(const std::string& user) const {
    // After an elevation, only the process checker knows the session's user.
    for (const auto* const row : {&param::WtsStartingUsername, &param::StartedBy})
        if (const auto starter = _params.getValue(*row); !starter.empty()) return user == starter;
    return true;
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

#include "session/SessionParams.h"

#include <algorithm>
#include <charconv>

#include "common/params/Parameters.h"
#include "text/Random.h"

namespace solvane::service {

JoinMethod SessionParams::getJoinMethod() const {
    if (!getPinCode().empty()) return JoinMethod::PinCode;
    if (!getChannelId().empty()) return JoinMethod::ChannelId;
    if (!getChannelName().empty() && !getCompanyId().empty()) return JoinMethod::ChannelName;
    return JoinMethod::None;
}

std::string SessionParams::getCompanyId() const {
    auto id = _params.getValue(param::CompanyId);
    if (id.empty()) {
        id = common::util::generateRandomString(10);
        _params.setValue(param::CompanyId, id);
    }
    return id;
}

std::uint32_t SessionParams::getWtsStartingSessionId() const {
    const auto value = _params.getValue(param::WtsStartingSessionId);
    std::uint32_t id = 0;
    const auto start = std::min(value.find_first_not_of(" \t"), value.size());
    std::from_chars(value.data() + start, value.data() + value.size(), id);
    return id;
}

SessionType SessionParams::getSessionType() const {
    const auto type = _params.getValue(param::SessionType);
    if (type == "Attended") return SessionType::Attended;
    if (type == "Unattended") return SessionType::Unattended;
    return type == "Slack" ? SessionType::Slack : SessionType::Other;
}

} // namespace solvane::service

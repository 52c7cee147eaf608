#include "session/SessionParams.h"

#include <algorithm>
#include <charconv>

#include "text/Random.h"

namespace solvane::service {

JoinMethod SessionParams::getJoinMethod() const {
    if (!getPinCode().empty()) return JoinMethod::PinCode;
    if (!getChannelId().empty()) return JoinMethod::ChannelId;
    if (!getChannelName().empty() && !getCompanyId().empty()) return JoinMethod::ChannelName;
    return JoinMethod::None;
}

std::string SessionParams::getCompanyId() const {
    auto id = text("CompanyId");
    if (id.empty()) {
        id = common::util::generateRandomString(10);
        _params.setValue("CompanyId", id);
    }
    return id;
}

std::uint32_t SessionParams::getWtsStartingSessionId() const {
    const auto value = text("WtsStartingSessionId");
    std::uint32_t id = 0;
    const auto start = std::min(value.find_first_not_of(" \t"), value.size());
    std::from_chars(value.data() + start, value.data() + value.size(), id);
    return id;
}

SessionType SessionParams::getSessionType() const {
    const auto type = text("SessionType");
    if (type == "Attended") return SessionType::Attended;
    if (type == "Unattended") return SessionType::Unattended;
    return type == "Slack" ? SessionType::Slack : SessionType::Other;
}

} // namespace solvane::service

#include "interprocess/messages/RemoteControlMessages.h"

#include <array>

#include <boost/assert.hpp>

namespace interprocess::ipcmessages {
namespace {

template <typename Enum, std::size_t N>
const char* nameOf(Enum value, const std::array<const char*, N>& names) {
    const auto index = static_cast<std::size_t>(value);
    return index < N ? names[index] : "Unknown";
}

} // namespace

std::vector<helper::MonitorData> DisplayChanged::GetMonitorList() const {
    BOOST_ASSERT_MSG(monitorIDs.size() == monitorRects.size(),
                     "expected the same number of monitorRects as monitorIDs");
    if (monitorIDs.size() != monitorRects.size()) return {};

    std::vector<helper::MonitorData> monitors;
    for (std::size_t i = 0; i < monitorIDs.size(); ++i) {
        const auto& rect = monitorRects[i];
        monitors.push_back({monitorIDs[i], rect._left, rect._top, rect._right, rect._bottom});
    }
    return monitors;
}

const char* toString(StartRemoteControlResponse::Result result) {
    return nameOf(result, std::array{"Success", "PermissionMissing"});
}

const char* toString(ScreenShareState state) {
    return nameOf(state, std::array{"None", "TechnicianStarted", "TechnicianEnded", "CustomerStarted",
                                    "CustomerEnded", "CustomerPaused", "CustomerResumed"});
}

const char* toString(FatalError::Type type) {
    return nameOf(type, std::array{"MediaSessionFailure", "InitFailed", "EventBlockSenderFailure",
                                   "DataChannelInitFailed", "DataChannelConnectionLost"});
}

const char* toString(FatalError::Component component) {
    return nameOf(component, std::array{"RemoteControl"});
}

const char* toString(FatalError::RequiredAction action) {
    return nameOf(action, std::array{"Nothing", "Restart"});
}

} // namespace interprocess::ipcmessages

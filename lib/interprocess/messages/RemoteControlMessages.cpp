#include "interprocess/messages/RemoteControlMessages.h"

#include <boost/assert.hpp>

#include "text/NameOf.h"

namespace interprocess::ipcmessages {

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
    return text::nameOf(result, {"Success", "PermissionMissing"});
}

const char* toString(ScreenShareState state) {
    return text::nameOf(state, {"None", "TechnicianStarted", "TechnicianEnded", "CustomerStarted",
                                "CustomerEnded", "CustomerPaused", "CustomerResumed"});
}

const char* toString(FatalError::Type type) {
    return text::nameOf(type, {"MediaSessionFailure", "InitFailed", "EventBlockSenderFailure",
                               "DataChannelInitFailed", "DataChannelConnectionLost"});
}

const char* toString(FatalError::Component component) {
    return text::nameOf(component, {"RemoteControl"});
}

const char* toString(FatalError::RequiredAction action) {
    return text::nameOf(action, {"Nothing", "Restart"});
}

} // namespace interprocess::ipcmessages

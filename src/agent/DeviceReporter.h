#pragma once

#include <string>

#include "common/logging/Logger.h"
#include "common/params/IParams.h"
#include "common/tasks/ITaskScheduler.h"
#include "connection/IConnectionController.h"
#include "session/Worker.h"

namespace solvane::unattended {

// Describes this computer to the servers. What can't be sent is dropped, since each new link begins with a
// full description.
class DeviceReporter {
public:
    DeviceReporter(common::IConnectionController& link, common::IParams& params,
                   common::ITaskScheduler& scheduler);

    // The full description. A worker collects it, because it would block a running session.
    void sendDeviceInfo();
    void sendInSession(bool isInSession);
    void sendLocked(bool isLocked);
    void sendLastLoggedInUser(const std::wstring& user);

private:
    template <typename Record>
    void send(const Record& record);

    common::IConnectionController& _link;
    common::IParams& _params;
    common::Logger _logger{"DeviceReporter"};
    bool _isInSession = false;
    // Something has changed while the worker was collecting.
    bool _isCollecting = false, _isOutdated = false;
    service::Worker _worker;
};

} // namespace solvane::unattended

#pragma once

#include <string>

#include "common/logging/Logger.h"
#include "common/params/IParams.h"
#include "common/tasks/ITaskScheduler.h"
#include "connection/IConnectionController.h"
#include "session/Worker.h"

namespace solvane::unattended {

// Tells the servers what computer this is and how it is getting on. Nothing waits for a link: the next one
// begins with everything anew.
class DeviceReporter {
public:
    DeviceReporter(common::IConnectionController& link, common::IParams& params,
                   common::ITaskScheduler& scheduler);

    // Everything. It is collected beside the main thread, where a session may be running.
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
    // What changes meanwhile asks for another collection.
    bool _isCollecting = false, _isOutdated = false;
    service::Worker _worker;
};

} // namespace solvane::unattended

#pragma once

#include "common/params/IParams.h"
#include "common/tasks/ITaskScheduler.h"
#include "consent/TechnicianRights.h"
#include "session/ScreenCover.h"
#include "session/Worker.h"

namespace solvane::service {

// Opens the page that the system shows for Ctrl+Alt+Del. No program can press these keys, so the tools
// program asks the system for the page, and where that fails, the process checker does. Returns whether the
// tools program has done it, and blocks until it has ended.
bool injectCtrlAltDel(const common::IParams& params, bool isInActiveSession);

// Opens the page over the customer's desktop. A second request does nothing while it is open. Lives on the
// main thread.
class CtrlAltDelPage {
public:
    // All must outlive the object.
    CtrlAltDelPage(const common::IParams& params, const consent::TechnicianRights& rights,
                   common::ITaskScheduler& scheduler)
        : _params(params), _rights(rights), _worker(scheduler.createTaskQueue("CtrlAltDel")) {}

    void open();

private:
    void waitForEnd();

    const common::IParams& _params;
    const consent::TechnicianRights& _rights;
    Worker _worker;
    ScreenCover _cover;
    bool _isOpen = false;
};

} // namespace solvane::service
